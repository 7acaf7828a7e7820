/*
 * Works out where a newcomer stands and completes the steps by watching the workbench instead of
 * the tour's own buttons. The current step is derived from the journey, and each effect acts only
 * during its own step. Completing one changes the journey in the store, which brings the next step
 * and sets up its effect. Two refs remember what was seen during a step, and are emptied outside
 * it.
 */
import { useEffect, useRef } from 'react'
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { FIRST_MINUTE_STEPS, type JourneyStep, type OnboardingJourney } from '#state/onboarding/onboardingRecord.ts'
import { useOnboardingStore } from '#state/onboarding/useOnboardingStore.ts'
import { watchlistHasCode } from '#state/watchlist/watchlistItems.ts'
import type { AppState } from '#state/workspace/AppState.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { selectCurrentStock } from '#state/workspace/symbols/chartSlots.ts'

export function currentStepOf({ steps }: OnboardingJourney): JourneyStep | 'done' {
  return FIRST_MINUTE_STEPS.find((step) => !steps[step]) ?? 'done'
}

/** The qualified code of the active chart's instrument, or an empty text. */
export function selectCurrentCode(state: AppState): string {
  const stock = selectCurrentStock(state)
  return stock ? toQualifiedCode(stock) : ''
}

export function useIsCurrentWatched(): boolean {
  return useAppStore((state) => watchlistHasCode(state.watchlist, selectCurrentCode(state)))
}

/** Completes each step of a newcomer's tour when they have really done it, by whichever way. */
export function useFirstMinuteStepTracker(journey: OnboardingJourney): void {
  // Behind the other doors the step is "done", so no effect completes anything.
  const step = journey.door === 'novice' ? currentStepOf(journey) : 'done'
  const code = useAppStore(selectCurrentCode)
  const isIndex = useAppStore((state) => selectCurrentStock(state)?.type === 'index')
  const isWatched = useIsCurrentWatched()

  // The first code seen during the step is the one to differ from: starting at AAPL, only another
  // instrument counts. An empty chart does not complete the step, but the first instrument to
  // appear on it does.
  const codeBefore = useRef<string>(undefined)
  useEffect(() => {
    if (step !== 'pick') codeBefore.current = undefined
    else if (codeBefore.current === undefined) codeBefore.current = code
    else if (code && code !== codeBefore.current) complete('pick')
  }, [step, code])

  useEffect(() => {
    if (step === 'read') return eventBus.on('onboarding:agent-read-shown', () => complete('read'))
    if (step !== 'draw') return undefined
    return eventBus.on('analysis:ai-chart-layer', ({ action, drawings = [] }) => {
      // Removing drawings, or an update that brings none, marks no levels.
      if (action === 'upsert' && drawings.length > 0) complete('draw')
    })
  }, [step])

  // An index counts only when it was added during the step, since a new watchlist begins with one.
  const seenUnwatched = useRef(new Set<string>())
  // A stock that is already watched completes the step at once. An index must first be noted here
  // as unwatched.
  useEffect(() => {
    if (step !== 'star') seenUnwatched.current.clear()
    else if (code && !isWatched) seenUnwatched.current.add(code)
    else if (code && (!isIndex || seenUnwatched.current.has(code))) complete('star')
  }, [step, code, isIndex, isWatched])
}

function complete(step: JourneyStep): void {
  useOnboardingStore.getState().completeJourneyStep(step, Date.now())
}
