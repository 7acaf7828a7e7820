/*
 * Drives a real `DataSourceHealth` with fake timers and hand-made signals, and compares the
 * statuses it reports. `watchHealth` builds the monitor and waits for its first probe, so each
 * list of modes starts with that answer. Tests then swap the service's answer, fire signals or
 * move the clock. Stream stalls travel over the shared `eventBus`, the other signals through the
 * `service` object.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { unlessAborted } from '#packages/core/lifetime/abort.ts'
import type { MarketStreamFreshnessStatus } from '#packages/core/wire/stream.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { DataSourceHealth, type DataSourceStatus } from './DataSourceHealth.ts'

const STALL = { stalled: true, silentMs: 400 }
const STALE = { state: 'stale' } as MarketStreamFreshnessStatus

const pass = (durationMs: number) => vi.advanceTimersByTimeAsync(durationMs)

beforeEach(() => {
  vi.useFakeTimers()
  return () => void vi.useRealTimers()
})

async function watchHealth({ isPolling = false } = {}) {
  // The monitor's callbacks read these fields at the time of use, so a test can replace `answer`
  // between two probes. The subscriptions below overwrite `report` and `loseStream` with the
  // monitor's own listeners.
  const service = {
    answer: (): Promise<boolean> => Promise.resolve(true),
    probeCount: 0,
    report: (() => {}) as (freshness: MarketStreamFreshnessStatus) => void,
    loseStream: () => {},
  }
  const statuses: DataSourceStatus[] = []
  const health = new DataSourceHealth((status) => statuses.push(status), {
    // Tying the answer to the signal lets a promise that never settles still end when the monitor
    // aborts the probe.
    readReadiness: (signal) => (service.probeCount++, unlessAborted(service.answer(), signal)),
    isPolling: () => isPolling,
    onFreshness: (listener) => ((service.report = listener), vi.fn()),
    onTransportChange: () => vi.fn(),
    onStreamLoss: (listener) => ((service.loseStream = listener), vi.fn()),
  })
  onTestFinished(() => health.dispose())
  // Moves no time, but lets the constructor's probe settle, which also sets the next one for 30 s
  // later.
  await pass(0)
  return { health, service, statuses, modes: () => statuses.map(({ mode }) => mode) }
}

test('a service that hangs fails after three seconds, hard the third time, and one answer forgives it', async () => {
  const { service, modes } = await watchHealth()
  service.answer = () => new Promise(() => {})
  // The probe at 30 s times out at 33 s. Each further round takes 5 s of waiting and 3 s of
  // hanging, so failures two and three fall at 41 s and 49 s.
  await pass(30_000 + 3000 + 2 * 8000)
  service.answer = () => Promise.resolve(true)
  await pass(5000)
  service.answer = () => Promise.reject(new SyntaxError('Unexpected token <'))
  await pass(30_000)
  expect(modes()).toEqual(['normal', 'fallback', 'fallback', 'fallback-hard', 'normal', 'fallback'])
})

test('a lost stream has the service probed within five seconds', async () => {
  const { service, modes } = await watchHealth()
  service.answer = () => Promise.reject(new TypeError('fetch failed'))
  service.loseStream()
  await pass(5000)
  expect(modes()).toEqual(['normal', 'fallback'])
})

test('a stall brings the probe forward once, stays in a failure’s status, and its end probes at once', async () => {
  const { service, statuses } = await watchHealth()
  service.answer = () => Promise.reject(new TypeError('fetch failed'))
  eventBus.emit('market:stream-health', STALL)
  await pass(4000)
  // Had this notice restarted the wait, the probe would come at 9 s. It stays due at 5 s, one
  // second from here.
  eventBus.emit('market:stream-health', STALL)
  await pass(1000)
  expect(statuses.at(-1)).toEqual({ mode: 'fallback', streamStall: STALL })

  service.answer = () => Promise.resolve(true)
  eventBus.emit('market:stream-health', { stalled: false, silentMs: 0 })
  await pass(0)
  expect(statuses.at(-1)).toEqual({ mode: 'normal' })
})

test.each([
  { isPolling: false, expected: ['normal', 'degraded', 'degraded'] },
  { isPolling: true, expected: ['polling', 'polling'] },
])('stale data counts only with the stream (polling: $isPolling)', async ({ isPolling, expected }) => {
  const { health, service, modes } = await watchHealth({ isPolling })
  service.report(STALE)
  // With the stream, the stale report makes the probe's result unhealthy. While polling, the
  // report is passed over and the ready answer decides.
  expect(await health.probe()).toBe(isPolling)
  expect(modes()).toEqual(expected)
})

test('a probe that a newer one has cut off is no failure', async () => {
  const { health, service, modes } = await watchHealth()
  service.answer = () => new Promise(() => {})
  // The second `probe` aborts this one. It resolves with false, but adds no status and no failure.
  const overtaken = health.probe()
  service.answer = () => Promise.resolve(true)
  expect(await Promise.all([overtaken, health.probe()])).toEqual([false, true])
  expect(modes()).toEqual(['normal', 'normal'])
})
