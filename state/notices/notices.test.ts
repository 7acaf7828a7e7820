/*
 * Drives the notices and the upgrade reload through the shared event bus, on a clock that the
 * tests move by hand. Events go in, and the assertions read the toast store, the answers of the
 * throttle, the calls of a decision or the texts on a test device. The listeners of `startNotices`
 * run during each test, so the reset on logout happens here as it does on the page.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { t } from '#app/i18n/i18n.ts'
import { toastStore } from '#app/kit/toast/toastStore.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { persistenceManager } from '#state/persistence/PersistenceManager.ts'
import { fakeClock, LARGE_TEXT, muteLog, TestDevice } from '#state/persistence/storage.testing.ts'
import { shouldShowDataWarning, startNotices } from './startNotices.ts'
import {
  reloadForWebUpgrade,
  scheduleUpgradeReloadRetry,
  startWebUpgradeReload,
  stopWebUpgradeReload,
} from './webUpgradeReload.ts'

const UPGRADE = { newVersion: '9.0.0' }

beforeEach(() => {
  fakeClock()
  muteLog()
  // Releasing the listeners after each test keeps an event of the next one from being shown twice.
  onTestFinished(startNotices())
})

test.each([
  { code: 'AUTH_REQUIRED', afterMs: 59_000, isShown: false },
  { code: 'AUTH_REQUIRED', afterMs: 61_000, isShown: true },
  { code: 'SERVER_ERROR', afterMs: 11_000, isShown: true },
  { code: 'NO_DATA', afterMs: 0, isShown: true },
])('$code again after $afterMs ms is shown: $isShown', ({ code, afterMs, isShown }) => {
  // The first call records time 0 and the second is measured against it: 59,000 falls inside the
  // window of 60,000, and 61,000 outside. NO_DATA has no window, so it passes even after 0 ms.
  expect({ first: shouldShowDataWarning(code, 0), again: shouldShowDataWarning(code, afterMs) }).toEqual({
    first: true,
    again: isShown,
  })
})

test('the next user is warned anew', () => {
  shouldShowDataWarning('PERMISSION_DENIED')
  eventBus.emit('auth:logout', { timestamp: 0 })
  // Without the logout this second call would fall inside the window and give false.
  expect(shouldShowDataWarning('PERMISSION_DENIED')).toBe(true)
})

test('events become toasts, and a sync error of one kind only once a minute', () => {
  eventBus.emit('store:toast', { type: 'success', message: 'Saved' })
  eventBus.emit('data:warning', { type: 'adjustment_failed', message: 'Prices are not adjusted' })
  eventBus.emit('persistence:migration-warning', { key: '', reason: 'failed', message: 'Not loaded', details: {} })
  eventBus.emit('script:sync-error', { reason: 'limit', message: 'Too many' })
  vi.advanceTimersByTime(30_000)
  eventBus.emit('script:sync-error', { reason: 'limit', message: 'Still too many' })
  eventBus.emit('script:sync-error', { reason: 'auth', message: 'Sign in' })
  // The third repeats the first one's text key within the minute, so three announcements give two
  // toasts.
  for (const isDiskFull of [true, false, true]) eventBus.emit('operations:no-room', { isDiskFull })
  expect(toastStore.getState().toasts.map(({ type, title, duration }) => `${type} ${title} ${duration}`)).toEqual([
    expect.stringMatching(/^success Saved/),
    'warning Prices are not adjusted 6000',
    'warning Not loaded 8000',
    'error Too many 8000',
    'warning Sign in 6000',
    `error ${t('stateUi.persistence.diskFull')} 8000`,
    `error ${t('residualUi.http.accountFull')} 8000`,
  ])
})

test('a postponed upgrade is decided again once, until the listener is stopped', () => {
  const decide = vi.fn(scheduleUpgradeReloadRetry)
  startWebUpgradeReload(decide)
  eventBus.emit('app:upgrade-available', UPGRADE)
  eventBus.emit('app:upgrade-available', UPGRADE)
  vi.advanceTimersByTime(30_000)
  stopWebUpgradeReload()
  eventBus.emit('app:upgrade-available', UPGRADE)
  vi.runAllTimers()
  // Two announcements make two calls but one retry, which makes the third call. That call
  // schedules a further retry, which the stop cancels.
  expect(decide).toHaveBeenCalledTimes(3)
})

test('the reload for an upgrade waits for writes that are pending or running', async () => {
  const device = new TestDevice()
  persistenceManager.open(device.openTab())
  const release = device.database.holdWrites()
  void persistenceManager.persist('scripts', LARGE_TEXT)
  // The delay of 60,000 ms far outlasts the 10 ms advanced below, so 120 is stored by the reload
  // only if it flushes.
  persistenceManager.persistDebounced('uiZoom', 120, 60_000)
  const storedAtReload: unknown[] = []
  const reloaded = reloadForWebUpgrade(
    UPGRADE,
    () => void storedAtReload.push(device.textOf('__web__', 'scripts'), device.textOf('__web__', 'uiZoom')),
  )
  await vi.advanceTimersByTimeAsync(10)
  release()
  await reloaded
  expect(storedAtReload).toEqual(['__IDB_OVERFLOW__', '120'])
})
