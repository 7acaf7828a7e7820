/*
 * Decides when the onboarding survey opens, holds whether it is open, and exchanges its status and
 * answers with the server. The hook waits, asks whether the survey was completed, and then leaves
 * the moment of opening to openWhenCalm. Its cleanup can stop it at each of these stages.
 */
import { useEffect } from 'react'
import { create } from 'zustand'
import { openWhenCalm } from '#app/kit/dialog/openWhenCalm.ts'
import { areFirstStepsOver, useIsAccountLoaded } from '#features/first-steps/firstSteps.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import type { SurveySubmission } from '#packages/core/wire/support.ts'
import { apiRequest } from '#services/http/apiRequest.ts'
import { useOnboardingStore } from '#state/onboarding/useOnboardingStore.ts'

const SURVEY_DELAY_MS = 2000

const log = createLogger('Survey')

export const useIsSurveyOpen = create(() => false)

// A fresh start also closes a survey that is open at that moment.
onStartFresh(closeSurvey)

export function closeSurvey(): void {
  useIsSurveyOpen.setState(false)
}

export function getProfileSurvey(): Promise<{ completed: boolean }> {
  return apiRequest(OPERATIONS_ROUTES.profileSurvey)
}

export async function submitProfileSurvey(body: SurveySubmission): Promise<void> {
  await apiRequest(OPERATIONS_ROUTES.profileSurvey, { method: 'POST', body })
}

/** Asks a user who has not answered yet, once their first steps are done or put away. */
export function useSurveyAutoOpen(): void {
  const isAccountLoaded = useIsAccountLoaded()
  // The store hook stands on the left of && so that it runs on every render, as hooks must.
  const isDue = useOnboardingStore(areFirstStepsOver) && isAccountLoaded
  useEffect(() => {
    if (!isDue) return undefined
    // Covers the time while the request is under way, when there is no timer left to clear and
    // nothing yet queued to open.
    let isWanted = true
    const timer = setTimeout(
      () => void lookUp().catch((failure) => log.warn('The survey status could not be read.', failure)),
      SURVEY_DELAY_MS,
    )
    // First this stops the timer. Once lookUp has queued the opening, it is replaced by the
    // function that takes that back.
    let cancel = () => clearTimeout(timer)
    async function lookUp(): Promise<void> {
      const { completed } = await getProfileSurvey()
      if (isWanted && !completed) cancel = openWhenCalm(() => useIsSurveyOpen.setState(true), SURVEY_DELAY_MS)
    }
    return () => {
      isWanted = false
      cancel()
      closeSurvey()
    }
  }, [isDue])
}
