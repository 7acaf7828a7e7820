import type { ComponentType } from 'react'
import { flushSync } from 'react-dom'
import { create } from 'zustand'
import { importWithTexts } from '#app/i18n/i18n.ts'
import { afterFirstBars } from '#chart/host/firstBars.ts'

/** On most lines the first chart is on the screen by then. On a slow one the updates wait for it as well. */
const START_DELAY_MS = 3000

const useLoaded = create<{ UpdatePrompt?: ComponentType }>(() => ({}))

/** The prompt loads together with the detectors, because later builds remove its file from the server. */
export function startUpdatesLater(): void {
  setTimeout(() => void afterFirstBars().then(load), START_DELAY_MS)
}

export function UpdatePromptSlot() {
  const { UpdatePrompt } = useLoaded()
  return UpdatePrompt && <UpdatePrompt />
}

async function load(): Promise<void> {
  const [{ startUpdates }, { UpdatePrompt }] = await Promise.all([
    importWithTexts(() => import('#features/updates/startUpdates.ts'), 'view'),
    importWithTexts(() => import('#features/updates/UpdatePrompt.tsx'), 'view'),
  ])
  startUpdates()
  // The prompt mounts at once, so that it hears whatever a detector announces.
  flushSync(() => useLoaded.setState({ UpdatePrompt }))
}
