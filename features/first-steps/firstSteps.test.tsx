/*
 * Checks that ticks made before the cloud has answered are held back for each user and then join
 * the record that arrives.
 */
import { expect, test } from 'vitest'
import { renderHook } from 'vitest-browser-react'
import { useOnboardingStore } from '#state/onboarding/useOnboardingStore.ts'
import { persistenceManager } from '#state/persistence/PersistenceManager.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { recordFirstRunAction } from '#state/workspace/workspaceEvents.ts'
import { useFirstStepsDuty } from './firstSteps.ts'

test('a step that is done before the cloud has answered is ticked once it has, for its user and after a reload too', async () => {
  const ticked = () => useOnboardingStore.getState().firstRunTasks
  await persistenceManager.setNamespace('ann').ready
  const page = await renderHook(useFirstStepsDuty)
  recordFirstRunAction('add-indicator')
  await persistenceManager.setNamespace('ben').ready
  recordFirstRunAction('pick-stock')
  // Neither user is a guest and the cloud has not answered, so both ticks are waiting and the
  // record is untouched.
  expect(ticked()).toEqual({})
  await page.unmount()

  const { act } = await renderHook(useFirstStepsDuty)
  // The account's own record has arrived.
  useOnboardingStore.setState({ firstRunTasks: { 'use-replay': true } })
  await act(() => useAppStore.getState().setCloudPulled())
  // "add-indicator" is absent because it waits under ann's namespace, and "use-replay" shows that
  // the arrived record was added to, not replaced.
  expect(ticked()).toEqual({ 'use-replay': true, 'pick-stock': true })
})
