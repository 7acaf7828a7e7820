import { useEffect } from 'react'
import { create } from 'zustand'
import { drillViewStore, onDrillFinished } from '#features/training/session/drillViewStore.ts'
import { listen } from '#packages/core/lifetime/listen.ts'
import { Owner, type Release } from '#packages/core/lifetime/Owner.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { Timer } from '#packages/core/lifetime/Timer.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { MINUTE_MS, SECOND_MS } from '#packages/core/markets/zones/days.ts'
import { isSignedIn, subscribeAuthIdentityChange } from '#services/auth/credentials.ts'
import { ReturnRetry } from '#services/http/readThroughOutage.ts'
import { pageVisibility } from '#services/live/pageSignals.ts'
import { useDrillProfileStore } from '#features/training-hub/profile/drillProfileStore.ts'
import { loadOfficialStatus, officialCloseMs, officialRankRetryDelay } from './officialStatus.ts'
import type { LobbyOfficialState } from './officialTexts.ts'

const REFRESH_MS = 10 * MINUTE_MS
/** Coming back to the page asks anew, but not at every change between two windows. */
const LEAST_GAP_MS = 20 * SECOND_MS
/** The next day's question may be drawn a moment after midnight. */
const AFTER_CLOSE_MS = 2 * SECOND_MS
/** After so many failures in a row, what was known is no longer shown. */
const MAX_FAILURES = 3

const log = createLogger('OfficialWatch')

/** Where the user stands with the day's question, as far as a watch has found out. */
export const useOfficialState = create<{ state: LobbyOfficialState }>(() => ({ state: { phase: 'guest' } }))

let watch: OfficialWatch | undefined
let holderCount = 0

onStartFresh(() => {
  watch?.dispose()
  watch = undefined
  holderCount = 0
  useOfficialState.setState({ state: { phase: 'guest' } })
})

/** Keeps the state true until it is released. All holders share one watch. */
export function watchOfficialStatus(): Release {
  watch ??= new OfficialWatch()
  const held = watch
  holderCount++
  return () => {
    if (watch !== held || --holderCount > 0) return
    watch.dispose()
    watch = undefined
  }
}

/** What the lobby and the hub show, asked for anew when either opens. `reload` asks anew after a failure. */
export function useLobbyOfficial(): { state: LobbyOfficialState; reload: () => void } {
  useEffect(() => {
    const release = watchOfficialStatus()
    watch?.refresh(LEAST_GAP_MS)
    return release
  }, [])
  const state = useOfficialState((official) => official.state)
  return { state, reload: reloadOfficialStatus }
}

/** For somebody who has learnt that what is shown is out of date. */
export function refreshOfficialStatus(): void {
  watch?.refresh()
}

function reloadOfficialStatus(): void {
  void watch?.load()
}

/**
 * Asks for the day's question when the page needs to know: after a sign-in, when somebody comes back to the page, when
 * a question begins or ends, when the day closes, and a few times while the service still has to place a result.
 */
class OfficialWatch extends Owner {
  private readonly refreshTimer = new Timer()
  private readonly rankTimer = new Timer()
  private readonly returnRetry = this.own(new ReturnRetry(() => void this.load({ quiet: true })))
  private running = new AbortController()
  private loadedAtMs = -Infinity
  private rankRetries = 0
  private failures = 0

  constructor() {
    super()
    this.own(subscribeAuthIdentityChange(() => this.begin()))
    this.own(listen(window, 'focus', () => this.refresh(LEAST_GAP_MS)))
    this.own(pageVisibility.onChange(() => this.refresh(LEAST_GAP_MS)))
    this.own(onDrillFinished(() => this.followDrill()))
    this.own(
      drillViewStore.subscribe((shown, before) => {
        if (shown.view?.id !== before.view?.id && (shown.kind === 'official' || before.kind === 'official')) {
          this.followDrill()
        }
      }),
    )
    this.own(
      useDrillProfileStore.subscribe(({ profile }, { profile: before, status }) => {
        const isFirstRead = before === null && status === 'loading'
        const hasMoved = profile?.boardName !== before?.boardName || profile?.joinBoard !== before?.joinBoard
        if (profile && !isFirstRead && hasMoved) this.followDrill()
      }),
    )
    this.own(() => this.stop())
    this.begin()
  }

  private begin(): void {
    this.stop()
    this.rankRetries = 0
    this.failures = 0
    this.returnRetry.reset()
    useOfficialState.setState({ state: { phase: isSignedIn() ? 'loading' : 'guest' } })
    if (isSignedIn()) void this.load({ quiet: true })
  }

  private stop(): void {
    this.running.abort()
    this.refreshTimer.clear()
    this.rankTimer.clear()
  }

  private followDrill(): void {
    this.rankRetries = 0
    this.refresh()
  }

  refresh(leastGapMs = 0): void {
    if (!isSignedIn() || pageVisibility.isPageHidden() || Date.now() - this.loadedAtMs < leastGapMs) return
    void this.load({ quiet: true })
  }

  /** A page that nobody looks at asks when it is shown again, however soon that is. */
  private refreshWhenSeen(): void {
    this.loadedAtMs = -Infinity
    this.refresh()
  }

  /** A quiet load leaves what is shown until it has an answer, and keeps it when that fails. */
  async load({ quiet = false } = {}): Promise<void> {
    if (!isSignedIn() || this.isDisposed) return
    this.stop()
    this.running = new AbortController()
    const { signal } = this.running
    const { state } = useOfficialState.getState()
    this.loadedAtMs = Date.now()
    if (!quiet || state.phase !== 'ready') useOfficialState.setState({ state: { phase: 'loading' } })
    this.scheduleRefresh()
    try {
      const knownScored = quiet && state.phase === 'ready' && state.status.phase === 'finished'
      const status = await loadOfficialStatus(signal, { knownScored })
      if (signal.aborted) return
      this.failures = 0
      this.returnRetry.reset()
      useOfficialState.setState({ state: { phase: 'ready', status } })
      if (status.rankState === 'pending') this.awaitRank()
      else this.rankRetries = 0
    } catch (failure) {
      if (signal.aborted) return
      log.warn("The day's question could not be read.", failure)
      this.failures++
      this.returnRetry.after(failure)
      const isKept = useOfficialState.getState().state.phase === 'ready' && this.failures < MAX_FAILURES
      if (!isKept) useOfficialState.setState({ state: { phase: 'error' } })
    }
  }

  private scheduleRefresh(): void {
    const closesInMs = officialCloseMs(this.loadedAtMs) - this.loadedAtMs + AFTER_CLOSE_MS
    this.refreshTimer.start(Math.min(REFRESH_MS, closesInMs), () => this.refreshWhenSeen())
  }

  private awaitRank(): void {
    const delayMs = officialRankRetryDelay(this.rankRetries)
    if (delayMs === null) return
    this.rankTimer.start(delayMs, () => {
      this.rankRetries++
      this.refreshWhenSeen()
    })
  }
}
