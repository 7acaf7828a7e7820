/*
 * Runs the controller on fake time and follows its status from second to second. Each test opens a
 * prompt with a mocked reload, announces versions over the event bus and moves the clock to just
 * before and just after a change is due. Unsaved content and busy work come from the same
 * registries that the controller asks, so a test can add or remove them in the middle of a
 * countdown.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { DAY_MS, HOUR_MS } from '#packages/core/markets/zones/days.ts'
import { BusyWorkRegistry } from '#services/BusyWorkRegistry.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { unsavedContentRegistry } from '#services/updates/unsavedContentRegistry.ts'
import type { UpgradeAvailableDetail } from '#services/updates/upgradeEvents.ts'
import { UpdatePromptController } from './UpdatePromptController.ts'

beforeEach(() => {
  const entries = new Map<string, string>()
  // A new map for each test keeps one test's snooze from silencing the next. The methods are bound
  // because Map's own set and delete throw when called on another object.
  vi.stubGlobal('sessionStorage', {
    getItem: (key: string) => entries.get(key) ?? null,
    setItem: entries.set.bind(entries),
    removeItem: entries.delete.bind(entries),
  })
  vi.useFakeTimers()
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

const announce = (detail: Partial<UpgradeAvailableDetail> = {}) =>
  eventBus.emit('app:upgrade-available', { newVersion: '4.0', ...detail })

function openPrompt(performUpgrade = async () => {}) {
  const reload = vi.fn<() => void>()
  const controller = new UpdatePromptController({ performUpgrade, reload })
  onTestFinished(controller.start())
  const statusAfter = async (seconds: number) => {
    // The async form also lets promises settle between timers, so an upgrade's outcome is seen.
    // With 0 seconds it moves no time.
    await vi.advanceTimersByTimeAsync(seconds * 1000)
    return controller.store.getState().status
  }
  return { controller, reload, statusAfter }
}

test('unsaved content holds a normal upgrade for as long as it is there, also against the button', async () => {
  const { controller, statusAfter } = openPrompt()
  announce()
  unsavedContentRegistry.register('draft', 'A draft')
  expect([await statusAfter(29), await statusAfter(1), await statusAfter(600)]).toEqual([
    'counting',
    'blocked',
    'blocked',
  ])
  controller.applyNow()
  expect(controller.store.getState()).toMatchObject({ status: 'blocked', unsavedDescriptions: ['A draft'] })
  // The blocked state looks again once a second. The next look begins a countdown of 30, so the
  // upgrade starts after 31 seconds and not 30.
  unsavedContentRegistry.unregister('draft')
  expect([await statusAfter(30), await statusAfter(1)]).toEqual(['counting', 'upgrading'])
})

test('busy work defers an upgrade for a day', async () => {
  const { statusAfter } = openPrompt()
  BusyWorkRegistry.register('backtest', 'A backtest')
  announce()
  // Each deferral lasts one countdown of 30 seconds, and 2880 of them make a day. The countdown
  // after the last is no longer deferred and ends in the upgrade.
  expect([await statusAfter(DAY_MS / 1000 + 29), await statusAfter(1)]).toEqual(['counting', 'upgrading'])
})

test('the page names the work that an upgrade waits for, and then counts down in full', async () => {
  const { controller, statusAfter } = openPrompt()
  announce()
  await statusAfter(10)
  BusyWorkRegistry.register('replay', 'A replay')
  await statusAfter(45)
  // The replay appears at the tick in second 11, and the countdown starts over in second 30. By
  // now 5 seconds remain, and the next tick goes back to 30 because the work is gone.
  expect(controller.store.getState()).toMatchObject({ status: 'counting', busyDescriptions: ['A replay'] })
  BusyWorkRegistry.unregister('replay')
  await statusAfter(1)
  expect(controller.store.getState()).toMatchObject({ remainingSec: 30, busyDescriptions: [] })
  expect([await statusAfter(29), await statusAfter(1)]).toEqual(['counting', 'upgrading'])
})

test('a snooze holds for its version under either name, and ends after an hour', async () => {
  const { controller, statusAfter } = openPrompt()
  announce()
  controller.snoozeLater()
  announce()
  announce({ newVersion: 'pending' })
  // The snooze holds only while its end lies ahead of the clock, so the timer that fires exactly
  // on the hour finds it over.
  expect([await statusAfter(HOUR_MS / 1000 - 1), await statusAfter(1)]).toEqual(['idle', 'counting'])
  controller.snoozeLater()
  announce({ newVersion: '4.1' })
  expect(await statusAfter(0)).toBe('counting')
})

test('a forced upgrade replaces a normal one, and nothing postpones it', async () => {
  const { controller, statusAfter } = openPrompt()
  unsavedContentRegistry.register('draft', 'A draft')
  announce()
  announce({ forced: true })
  await statusAfter(3)
  announce({ forced: true })
  controller.snoozeLater()
  // Five seconds after the first forced announcement. Had the repeated one or the snooze taken
  // effect, the upgrade would not start here.
  expect([await statusAfter(1), await statusAfter(1)]).toEqual(['counting', 'upgrading'])
})

test('a page that stays after its reload was asked for hears the next announcement', async () => {
  const { controller, statusAfter } = openPrompt()
  announce()
  controller.applyNow()
  // The upgrade resolves at once, which replaces the 8 second fallback with the 10 second wait for
  // the page to go.
  expect([await statusAfter(9), await statusAfter(1)]).toEqual(['upgrading', 'idle'])
  announce({ newVersion: '4.1' })
  expect(await statusAfter(0)).toBe('counting')
})

test.each([
  { name: 'fails returns to idle', upgrade: () => Promise.reject(new Error('down')), status: 'idle', reloads: 0 },
  { name: 'hangs ends in a reload', upgrade: () => new Promise<void>(() => {}), status: 'upgrading', reloads: 1 },
])('an upgrade that $name', async ({ upgrade, status, reloads }) => {
  const { controller, reload, statusAfter } = openPrompt(upgrade)
  announce()
  controller.applyNow()
  // The status comes first because awaiting it moves the clock. The reloads are counted after
  // those 8 seconds.
  expect({ status: await statusAfter(8), reloads: reload.mock.calls.length }).toEqual({ status, reloads })
})
