// Installing the page as an application. The browser offers that once, early, so the offer is kept until it is wanted.
import { create } from 'zustand'
import { listen } from '#packages/core/lifetime/listen.ts'
import { releaseAll, type Release } from '#packages/core/lifetime/Owner.ts'
import { storeStartsFresh } from '#packages/core/lifetime/startFresh.ts'
import { tabStore } from './browserStores.ts'

const INTENT_KEY = 'ks_pwa_install_intent'

interface InstallPrompt extends Event {
  prompt(): Promise<unknown>
  userChoice: Promise<{ outcome: 'accepted' | 'dismissed' }>
}

declare global {
  interface WindowEventMap {
    beforeinstallprompt: InstallPrompt
  }
}

const useInstallStore = create<{ prompt: InstallPrompt | null; hasIntent: boolean }>(() => ({
  prompt: null,
  hasIntent: false,
}))

storeStartsFresh(useInstallStore)

/** Call it while the page's code loads. It also takes `install=1` out of the address. */
export function watchInstallPrompt(): Release {
  useInstallStore.setState({ hasIntent: takeIntentFromAddress() || tabStore.get(INTENT_KEY) === '1' })
  return releaseAll(
    listen(window, 'beforeinstallprompt', (prompt: InstallPrompt) => {
      prompt.preventDefault()
      useInstallStore.setState({ prompt })
    }),
    listen(window, 'appinstalled', () => useInstallStore.setState({ prompt: null })),
  )
}

export function usePwaInstallPrompt(): InstallPrompt | null {
  return useInstallStore((state) => state.prompt)
}

/** An offer can be shown only once. */
export async function promptPwaInstall(): Promise<'accepted' | 'dismissed' | 'unavailable'> {
  const { prompt } = useInstallStore.getState()
  if (!prompt) return 'unavailable'
  useInstallStore.setState({ prompt: null })
  try {
    await prompt.prompt()
    return (await prompt.userChoice).outcome
  } catch {
    return 'dismissed'
  }
}

/** Whether this tab was opened by a link that asks to install. */
export function hasPwaInstallIntent(): boolean {
  return useInstallStore.getState().hasIntent
}

export function clearPwaInstallIntent(): void {
  useInstallStore.setState({ hasIntent: false })
  tabStore.remove(INTENT_KEY)
}

function takeIntentFromAddress(): boolean {
  const address = new URL(location.href)
  if (address.searchParams.get('install') !== '1') return false
  tabStore.set(INTENT_KEY, '1')
  address.searchParams.delete('install')
  history.replaceState(history.state, '', address)
  return true
}
