// The part of the first-minute tour that runs with the workbench: it opens the tour, and takes a guest's along to their
// account. How far somebody has come is the journey of `useOnboardingStore`; the window loads when one is open.
import { useEffect } from 'react'
import { openWhenCalm } from '#app/kit/dialog/openWhenCalm.ts'
import { tabStore } from '#app/platform/browserStores.ts'
import { INTRODUCTION_DELAY_MS, useIsNewAccountLoaded, useIsAccountLoaded } from '#features/first-steps/firstSteps.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { isJourneyOpen, normalizeOnboardingJourney } from '#state/onboarding/onboardingRecord.ts'
import { useOnboardingStore } from '#state/onboarding/useOnboardingStore.ts'
import { isAnonymousNamespace } from '#state/persistence/namespaces.ts'
import { persistenceManager } from '#state/persistence/PersistenceManager.ts'

declare module '#services/events/pageEvents.ts' {
  interface PageEvents {
    'onboarding:open-first-minute': undefined
  }
}

/** Holds the journey of a guest, so that it outlives the way through a provider's sign-in page. */
const GUEST_JOURNEY_KEY = 'ks_first_minute_journey'

export function useIsFirstMinuteOpen(): boolean {
  return useOnboardingStore(({ journey }) => isJourneyOpen(journey))
}

export function closeFirstMinute(): void {
  useOnboardingStore.getState().endJourney('dismissed', Date.now())
}

export function useFirstMinuteDuty(): void {
  useEffect(() => eventBus.on('onboarding:open-first-minute', openFirstMinute), [])
  useGuestJourney()
  const isNewAccount = useIsNewAccountLoaded()
  const isDue = useOnboardingStore((state) => !state.completed && !state.journey && state.variant !== 'control')
  useEffect(
    () => (isNewAccount && isDue ? openWhenCalm(introduce, INTRODUCTION_DELAY_MS) : undefined),
    [isNewAccount, isDue],
  )
}

function introduce(): void {
  useOnboardingStore.getState().assignCohort('guided', Date.now())
  openFirstMinute()
}

function openFirstMinute(): void {
  useOnboardingStore.getState().openJourney(Date.now())
}

/** A guest's stores are not those of the account that they sign in to, but the tour goes on there. */
function useGuestJourney(): void {
  const isAccountLoaded = useIsAccountLoaded()
  useEffect(() => {
    keepGuestJourney()
    return useOnboardingStore.subscribe(keepGuestJourney)
  }, [])
  useEffect(() => {
    const journey = isAccountLoaded ? readGuestJourney() : null
    if (!isJourneyOpen(journey)) return
    useOnboardingStore.getState().continueJourney(journey)
    writeGuestJourney({ ...journey, outcome: 'dismissed' })
  }, [isAccountLoaded])
}

function keepGuestJourney(): void {
  const { journey, endJourney } = useOnboardingStore.getState()
  if (!journey || !isAnonymousNamespace(persistenceManager.getNamespace())) return
  const kept = readGuestJourney()
  // After a sign-out the guest's own record still has the journey open that has gone on in the account.
  const hasGoneOn = isJourneyOpen(journey) && kept?.outcome && kept.openedAt === journey.openedAt
  if (hasGoneOn) endJourney('dismissed', Date.now())
  else writeGuestJourney(journey)
}

function readGuestJourney() {
  return normalizeOnboardingJourney(tabStore.getRecord(GUEST_JOURNEY_KEY))
}

function writeGuestJourney(journey: object): void {
  tabStore.set(GUEST_JOURNEY_KEY, JSON.stringify(journey))
}
