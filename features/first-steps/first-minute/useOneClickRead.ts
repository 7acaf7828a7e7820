import { useEffect, useEffectEvent, useState } from 'react'
import { getAgentRequest, openChartAgent, useIsConsentAwaited } from '#agent/asking/entry/agentRequests.ts'
import { tabStore } from '#app/platform/browserStores.ts'
import { requestLogin } from '#features/account/requestLogin.ts'
import { useIsAccountLoaded } from '#features/first-steps/firstSteps.ts'
import { MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'

/** Set while a guest who wants a reading is signing in. A provider's page may lie between. */
const WANTED_KEY = 'ks_first_minute_read'
/** A language model on the user's own machine may take most of this. */
const STALL_MS = MINUTE_MS

/** Lets the agent read the chart with one press. A guest signs in first, and then it reads by itself. */
export function useOneClickRead(onSent?: () => void) {
  const isSignedIn = useAuthStore((state) => state.isLoggedIn)
  const isConsentAwaited = useIsConsentAwaited()
  const [phase, setPhase] = useState<'idle' | 'asked' | 'stalled'>('idle')
  const asked = phase === 'asked'

  function run(): void {
    if (!isSignedIn) {
      tabStore.set(WANTED_KEY, 'true')
      requestLogin('account', { thenBack: true })
      return
    }
    if (asked) return
    openChartAgent({ kind: 'one-click' })
    // During a replay the request is refused, with a notice of its own.
    if (!getAgentRequest()) return
    setPhase('asked')
    onSent?.()
  }

  const isAccountLoaded = useIsAccountLoaded()
  const goOn = useEffectEvent(() => {
    if (tabStore.get(WANTED_KEY) && tabStore.remove(WANTED_KEY)) run()
  })
  useEffect(() => {
    if (!isAccountLoaded) return undefined
    // The workbench may have come with this screen, and opens no panel before its own effects have run.
    const timer = setTimeout(goOn)
    return () => clearTimeout(timer)
  }, [isAccountLoaded])

  useEffect(() => {
    // Whoever is reading the documents of the service keeps nobody waiting.
    if (!asked || isConsentAwaited) return undefined
    const timer = setTimeout(() => setPhase('stalled'), STALL_MS)
    return () => clearTimeout(timer)
  }, [asked, isConsentAwaited])

  return { isSignedIn, asked, stalled: phase === 'stalled', isConsentAwaited, run }
}
