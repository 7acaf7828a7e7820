import { expect, test } from 'vitest'
import { renderHook } from 'vitest-browser-react'
import type { AuthUser } from '#services/auth/api/authReplies.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { useOnboardingStore } from '#state/onboarding/useOnboardingStore.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { recordFirstRunAction } from '#state/workspace/workspaceEvents.ts'
import { useFirstStepsDuty } from './firstSteps.ts'

const signIn = (id: string) => useAuthStore.setState({ user: { id, createdAt: 0 } as AuthUser, isLoggedIn: true })

test('a step that is done before the cloud has answered is ticked afterwards, for the user who did it', async () => {
  const ticked = () => useOnboardingStore.getState().firstRunTasks
  signIn('ann')
  const { act } = await renderHook(useFirstStepsDuty)
  recordFirstRunAction('add-indicator')
  await act(() => signIn('ben'))
  recordFirstRunAction('pick-stock')
  expect(ticked()).toEqual({})
  // The account's own record has arrived.
  useOnboardingStore.setState({ firstRunTasks: { 'use-replay': true } })
  await act(() => useAppStore.getState().setCloudPulled())
  expect(ticked()).toEqual({ 'use-replay': true, 'pick-stock': true })
})
