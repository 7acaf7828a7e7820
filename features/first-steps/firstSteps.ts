// The part of the first steps that runs with the workbench: it ticks tasks off, and opens the list for a newcomer.
import { createRef, useEffect } from 'react'
import { create } from 'zustand'
import { openWhenCalm } from '#app/kit/dialog/openWhenCalm.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { DAY_MS } from '#packages/core/markets/zones/days.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { isJourneyOpen, type OnboardingRecord } from '#state/onboarding/onboardingRecord.ts'
import { useOnboardingStore } from '#state/onboarding/useOnboardingStore.ts'
import { isAnonymousNamespace } from '#state/persistence/namespaces.ts'
import { persistenceManager } from '#state/persistence/PersistenceManager.ts'
import { StoredEntries } from '#state/persistence/storedJson.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { FIRST_RUN_TASKS, tasksHere, type FirstRunTask } from './firstRunTasks.ts'

const NEW_ACCOUNT_MS = 7 * DAY_MS
export const INTRODUCTION_DELAY_MS = 1200

const waitingTicks = new StoredEntries('first-steps-waiting')

interface FirstStepsView {
  /** "offered" is a list that has opened by itself, and leaves the focus where it is. */
  list: 'closed' | 'offered' | 'requested'
  /** The task whose control is being pointed at. */
  guided: FirstRunTask | null
}

const CLOSED: FirstStepsView = { list: 'closed', guided: null }

export const useFirstSteps = create(() => CLOSED)
/** The status bar's button, at which the list opens. */
export const firstStepsAnchor = createRef<HTMLButtonElement>()
const useHasAnchor = create(() => false)

/** Once the steps are over, the button shows only together with the list, which then has to wait for it. */
export function useHasFirstStepsAnchor(): boolean {
  return useHasAnchor()
}

export function setFirstStepsAnchor(button: HTMLButtonElement | null): void {
  firstStepsAnchor.current = button
  useHasAnchor.setState(button !== null, true)
}

onStartFresh(closeFirstSteps)

export function openFirstSteps(): void {
  useFirstSteps.setState({ list: 'requested', guided: null })
}

export function closeFirstSteps(): void {
  useFirstSteps.setState(CLOSED)
}

export function useIsFirstStepsShown(): boolean {
  return useFirstSteps(({ list, guided }) => list !== 'closed' || guided !== null)
}

export function countDoneTasks({ firstRunTasks }: OnboardingRecord): number {
  return tasksHere().filter(({ id }) => firstRunTasks[id]).length
}

/** Whether the user has finished or dismissed the first steps. */
export function areFirstStepsOver(record: OnboardingRecord): boolean {
  return record.firstRunDismissed || countDoneTasks(record) === tasksHere().length
}

/** Whether the user is signed in and their stores hold what the cloud knows. */
export function useIsAccountLoaded(): boolean {
  const isLoggedIn = useAuthStore((state) => state.isLoggedIn)
  return useAppStore((state) => state.isCloudPulled) && isLoggedIn
}

/** Whether the user may still be new to the workbench. */
export function hasNewAccount(): boolean {
  return Date.now() - (useAuthStore.getState().user?.createdAt ?? 0) <= NEW_ACCOUNT_MS
}

export function useFirstStepsDuty(): void {
  const isAccountLoaded = useIsAccountLoaded()
  useTicks()

  const needsIntroduction = useOnboardingStore((state) => !state.completed && !areFirstStepsOver(state))
  // Whoever gets the tour has it first.
  const isTourOver = useOnboardingStore(
    ({ journey, variant }) => !isJourneyOpen(journey) && (journey !== null || variant === 'control'),
  )
  // The list opens over the foot of the right panel. Below a newcomer's watchlist that is free; the agent's composer
  // stands there.
  const isFootFree = useAppStore((state) => state.rightPanelActiveTab !== 'agent')
  useEffect(() => {
    if (!isFootFree && useFirstSteps.getState().list === 'offered') closeFirstSteps()
  }, [isFootFree])
  useEffect(() => {
    if (!isAccountLoaded || !needsIntroduction || !isTourOver || !hasNewAccount()) return undefined
    // A narrow window has no status bar, and a sheet would cover the chart.
    return isFootFree && firstStepsAnchor.current ? openWhenCalm(introduce, INTRODUCTION_DELAY_MS) : undefined
  }, [isAccountLoaded, needsIntroduction, isTourOver, isFootFree])
  useEffect(() => closeFirstSteps, [])
}

/**
 * Ticks what the user does. A tick before the cloud has answered would store an almost empty record in place of the
 * account's own, so it waits until then, on this device, where it outlasts the page.
 */
function useTicks(): void {
  const isCloudPulled = useAppStore((state) => state.isCloudPulled)
  useEffect(() => {
    if (isCloudPulled) tickWaiting()
  }, [isCloudPulled])
  useEffect(
    () =>
      eventBus.on('workspace:first-run-action', ({ action }) => {
        if (!FIRST_RUN_TASKS.some(({ id }) => id === action)) return
        if (mayTick()) useOnboardingStore.getState().patchFirstRunTask(action)
        else waitingTicks.put(action, true)
      }),
    [],
  )
}

/** A guest has no record in the cloud. */
function mayTick(): boolean {
  return useAppStore.getState().isCloudPulled || isAnonymousNamespace(persistenceManager.getNamespace())
}

function tickWaiting(): void {
  const ids = [...waitingTicks.read().keys()]
  for (const id of ids) useOnboardingStore.getState().patchFirstRunTask(id)
  waitingTicks.remove(ids)
}

function introduce(): void {
  useOnboardingStore.getState().setCompleted(true)
  useFirstSteps.setState({ list: 'offered' })
}
