/*
 * Checks what ServerAnalysisRuntime reports when answers come late, out of order or as errors, and
 * which index classifyDowReferenceIndex picks for a stock. The runtime tests share one harness:
 * its fetch leaves each promise open until the test settles it, and fake timers let the test step
 * over the waits. The index cases are plain calls without a runtime.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { HttpError } from '#packages/core/http/HttpError.ts'
import type { AnalysisRuntime } from '#state/analyses/recognitionStores.ts'
import { ServerAnalysisRuntime } from './ServerAnalysisRuntime.ts'
import { classifyDowReferenceIndex } from './useDowReferenceIndex.ts'

const QUESTION = {
  symbol: 'A',
  instrumentId: 'a',
  timeframe: '1d',
  adjustment: 'raw',
  lookback: 250,
  lastClosedTime: 10,
  seriesRevision: 1,
} as const

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/**
 * Requests are kept in the order in which they were sent, so `requests[0]` belongs to the first
 * fetch. `look` advances the fake clock, which also lets settled promises run on, and joins status
 * and asOf into one string, such as "ready 12", or "error undefined" without a result.
 */
function openRuntime() {
  const requests: Record<'resolve' | 'reject', (outcome: unknown) => void>[] = []
  let shown: AnalysisRuntime<{ asOf: number }> | undefined
  const fetch = () => new Promise((resolve, reject) => requests.push({ resolve, reject }))
  const runtime = new ServerAnalysisRuntime<{ asOf: number }>(fetch, (next) => (shown = next))
  onTestFinished(() => runtime.dispose())
  const look = async (afterMs = 0) => {
    await vi.advanceTimersByTimeAsync(afterMs)
    return `${shown?.status} ${shown?.result?.asOf}`
  }
  return { runtime, requests, look }
}

test('an answer about the instrument before is never shown, however late it comes', async () => {
  const { runtime, requests, look } = openRuntime()
  runtime.ask(QUESTION)
  runtime.ask({ ...QUESTION, instrumentId: 'b' })
  // The newer question is answered first. If the older answer, 11, were accepted afterwards, it
  // would replace 12.
  requests[1]!.resolve({ asOf: 12, structures: [] })
  requests[0]!.resolve({ asOf: 11, structures: [] })
  expect(await look()).toBe('ready 12')
})

test('the result stays through a new bar, and goes when a replay begins', async () => {
  const { runtime, requests, look } = openRuntime()
  runtime.ask(QUESTION)
  requests[0]!.resolve({ asOf: 10, structures: [] })
  await look()
  runtime.ask({ ...QUESTION, lastClosedTime: 11 })
  // The second request is sent within these 300 ms but still open, so the earlier result, 10, must
  // remain.
  expect(await look(300)).toBe('ready 10')

  runtime.ask('unsupported')
  requests[1]!.resolve({ asOf: 11, structures: [] })
  expect(await look()).toBe('unsupported undefined')
})

test.each([
  { status: 500, asked: 4, shown: 'error undefined' },
  { status: 501, asked: 1, shown: 'unavailable undefined' },
])('a service that keeps answering $status is asked $asked times', async ({ status, asked, shown }) => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const { runtime, requests, look } = openRuntime()
  runtime.ask(QUESTION)
  // The loop also reaches requests that are added while it runs. It rejects one, waits 15 seconds
  // for a retry, and ends when none has come.
  for (const request of requests) {
    request.reject(new HttpError('No', { status, code: 'NO' }))
    await look(15_000)
  }
  expect({ asked: requests.length, shown: await look() }).toEqual({ asked, shown })
})

// A bare code takes its market as suffix, so 000001 is a stock on SZ but an index on SH.
test.each([
  { code: '000001', market: 'SZ', type: 'stock', reference: '000300.SH' },
  { code: '300750.SZ', market: 'SZ', type: 'stock', reference: '399006.SZ' },
  { code: 'SSE.688981', market: 'SH', type: 'stock', reference: '000688.SH' },
  { code: '000001', market: 'SH', type: 'index', reference: 'skip' },
  { code: '00700', market: 'HK', type: 'stock', reference: 'unavailable' },
] as const)('the reference of $code on $market is $reference', ({ reference, ...stock }) => {
  const found = classifyDowReferenceIndex(stock)
  expect(found.status === 'reference' ? found.symbol : found.status).toBe(reference)
})
