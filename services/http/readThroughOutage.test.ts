/*
 * Runs `readThroughOutage` with the real probing of `reachability.ts`, on fake time and with a
 * stubbed window, document and `fetch`. Each test opens a page, starts a read, then changes the
 * services' status and moves the clock past the ten-second probes to see whether the read is
 * repeated.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { HttpError } from '#packages/core/http/HttpError.ts'
import { dataFetch, operationsFetch, watchReachability } from './reachability.ts'
import { readThroughOutage } from './readThroughOutage.ts'

const away = () => new HttpError('away', { status: 503 })

/** A page whose services answer with `status`, or not at all. */
function openPage() {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const services: { status?: number } = {}
  const page = Object.assign(new EventTarget(), { visibilityState: 'visible' })
  vi.stubGlobal('window', new EventTarget())
  vi.stubGlobal('document', page)
  vi.stubGlobal('fetch', async () => {
    if (!services.status) throw new TypeError('Failed to fetch')
    return new Response(null, { status: services.status })
  })
  onTestFinished(() => void vi.unstubAllGlobals())
  onTestFinished(watchReachability({ data: () => dataFetch('/'), operations: () => operationsFetch('/') }))
  return { services, page }
}

test('what got no answer is read again when the service is back, and the page is visible', async () => {
  const { services, page } = openPage()
  const take = vi.fn()
  const fail = vi.fn()
  const read = vi.fn(async () => (await dataFetch('/')).status)
  onTestFinished(readThroughOutage(read, take, fail))
  await vi.advanceTimersByTimeAsync(60_000)
  expect({ reads: read.mock.calls.length, failures: fail.mock.calls.length }).toEqual({ reads: 1, failures: 1 })

  // The service returns while the page is hidden, so the repeat is held back until the visibility
  // event.
  page.visibilityState = 'hidden'
  services.status = 200
  await vi.advanceTimersByTimeAsync(10_000)
  expect(read).toHaveBeenCalledTimes(1)
  page.visibilityState = 'visible'
  page.dispatchEvent(new Event('visibilitychange'))
  await vi.advanceTimersByTimeAsync(0)
  expect(take.mock.calls).toEqual([[200]])
})

test('a read that a well service can’t answer is repeated after ever longer pauses, and after each outage', async () => {
  const { services } = openPage()
  services.status = 200
  const read = vi.fn(() => Promise.reject(away()))
  onTestFinished(readThroughOutage(read, () => {}))
  const readsOfMinutes: number[] = []
  for (let minute = 0; minute < 4; minute++) {
    await vi.advanceTimersByTimeAsync(60_000)
    readsOfMinutes.push(read.mock.calls.length)
  }
  // The first answered probe brings the second read at 10 s. Pauses of 20, 40 and 80 s then put
  // the next ones at 30, 70 and 150 s, and the pause of 160 s would end only at 310 s.
  expect(readsOfMinutes).toEqual([3, 4, 5, 5])

  delete services.status
  await dataFetch('/').catch(() => {})
  // The probes fail meanwhile, so the return counts as the end of a real outage and repeats the
  // read at 280 s, before the pause is over.
  await vi.advanceTimersByTimeAsync(30_000)
  services.status = 200
  await vi.advanceTimersByTimeAsync(10_000)
  expect(read).toHaveBeenCalledTimes(6)
})

test('a refusal is not repeated', async () => {
  const { services } = openPage()
  const read = vi.fn(() => Promise.reject(new HttpError('no', { status: 403 })))
  onTestFinished(readThroughOutage(read, () => {}))
  // The refused read reports no absence itself. This failed call does, so a return follows that
  // could set off a repeat.
  await dataFetch('/').catch(() => {})
  await vi.advanceTimersByTimeAsync(30_000)
  services.status = 200
  await vi.advanceTimersByTimeAsync(30_000)
  expect(read).toHaveBeenCalledTimes(1)
})
