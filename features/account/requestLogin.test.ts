/*
 * Drives the real `requestLogin` module through the event bus and the app store, without rendering
 * a dialog. The tests follow a purpose from the request, through `auth:login`, to the event that
 * reports the stores as ready. They share one store and one set of credentials, so each sign-in
 * starts by clearing the credentials.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { adoptCredentials, clearInMemoryCredentials } from '#services/auth/credentials.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { leaveLogin, requestLogin } from './requestLogin.ts'

/**
 * The credentials must be in place before `auth:login` is emitted, because its handler reads the
 * current user to know whose stores to wait for.
 */
function signInFor(afterwards: () => void): void {
  clearInMemoryCredentials()
  requestLogin('account', { afterwards })
  adoptCredentials('ann', null)
  eventBus.emit('auth:login')
}

/**
 * Promise callbacks that are already due run before this timer, so work chained to a promise is
 * finished when it resolves.
 */
const nextTask = () => new Promise((resolve) => setTimeout(resolve))

test('nobody signs in in a chart window, which must hold no credentials', () => {
  onTestFinished(() => {
    globalThis.desktopBridge = undefined
    useAppStore.getState().setAccountModalVisible(false)
  })
  globalThis.desktopBridge = { capabilityRole: 'chart' }
  requestLogin()
  expect(useAppStore.getState().accountModalVisible).toBe(false)
  globalThis.desktopBridge = undefined
  requestLogin()
  expect(useAppStore.getState().accountModalVisible).toBe(true)
})

test('what the sign-in was asked for is done once the stores of the user are ready', async () => {
  const open = vi.fn()
  signInFor(open)
  // The sign-in leads back, so this must not open the dialog again.
  leaveLogin()
  const before = { opened: open.mock.calls.length, isDialogOpen: useAppStore.getState().accountModalVisible }
  // The second event finds no listener, since the first one released it. Hence one call, not two.
  for (const _ of [1, 2]) eventBus.emit('auth:user-stores-ready', { namespace: 'ann', timestamp: 0 })
  await nextTask()
  expect({ ...before, openedThen: open.mock.calls.length }).toEqual({ opened: 0, isDialogOpen: false, openedThen: 1 })
})

test('what somebody signed in for is not done for the next user', async () => {
  const open = vi.fn()
  signInFor(open)
  // Bob's event already uses up the listener. Ann's event comes second to show that the wish isn't
  // kept for her later return.
  for (const namespace of ['bob', 'ann']) eventBus.emit('auth:user-stores-ready', { namespace, timestamp: 0 })
  await nextTask()
  expect(open).not.toHaveBeenCalled()
})
