// The part of the first-minute tour that runs with the workbench: it opens the tour. How far somebody has come is the
// journey of `useOnboardingStore`, and the window loads while one is open.
import { useEffect } from 'react'
import { openWhenCalm } from '#app/kit/dialog/openWhenCalm.ts'
import { INTRODUCTION_DELAY_MS, hasNewAccount, useIsAccountLoaded } from '#features/first-steps/firstSteps.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { isJourneyOpen } from '#state/onboarding/onboardingRecord.ts'
import { useOnboardingStore } from '#state/onboarding/useOnboardingStore.ts'

declare module '#services/events/pageEvents.ts' {
  interface PageEvents {
    'onboarding:open-first-minute': undefined
  }
}

export function useIsFirstMinuteOpen(): boolean {
  return useOnboardingStore(({ journey }) => isJourneyOpen(journey))
}

export function closeFirstMinute(): void {
  useOnboardingStore.getState().endJourney('dismissed', Date.now())
}

export function useFirstMinuteDuty(): void {
  useEffect(() => eventBus.on('onboarding:open-first-minute', openFirstMinute), [])
  const isAccountLoaded = useIsAccountLoaded()
  const isDue = useOnboardingStore((state) => !state.completed && !state.journey && state.variant !== 'control')
  useEffect(() => {
    return isAccountLoaded && isDue && hasNewAccount() ? openWhenCalm(introduce, INTRODUCTION_DELAY_MS) : undefined
  }, [isAccountLoaded, isDue])
}

function introduce(): void {
  useOnboardingStore.getState().assignCohort('guided', Date.now())
  useOnboardingStore.getState().openJourney(Date.now())
}

let isFocusWanted = false

function openFirstMinute(): void {
  isFocusWanted = true
  useOnboardingStore.getState().openJourney(Date.now())
}

/** Whoever has asked for the tour goes on in its window. One that opens by itself leaves the focus where it is. */
export function takeFocusWish(): boolean {
  const wasWanted = isFocusWanted
  isFocusWanted = false
  return wasWanted
}
