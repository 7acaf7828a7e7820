import type { ComponentType } from 'react'
import { create } from 'zustand'
import { importWithRecovery } from '#app/platform/importWithRecovery.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'

/** The first chart is on the screen by then, and has not had to share the network. */
const START_DELAY_MS = 3000

const log = createLogger('Updates')

const useLoaded = create<{ UpdatePrompt?: ComponentType }>(() => ({}))

/** The prompt loads together with the detectors, because later builds remove its file from the server. */
export function startUpdatesLater(): void {
  setTimeout(
    () => void load().catch((failure) => log.warn('This page will not learn of new versions.', failure)),
    START_DELAY_MS,
  )
}

export function UpdatePromptSlot() {
  const { UpdatePrompt } = useLoaded()
  return UpdatePrompt && <UpdatePrompt />
}

async function load(): Promise<void> {
  const [{ startUpdates }, { UpdatePrompt }] = await Promise.all([
    importWithRecovery(() => import('#features/updates/startUpdates.ts')),
    importWithRecovery(() => import('#features/updates/UpdatePrompt.tsx')),
  ])
  startUpdates()
  useLoaded.setState({ UpdatePrompt })
}
