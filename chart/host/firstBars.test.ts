/*
 * Checks under fake timers when the rest of the page may load. The read starts before the wait,
 * and three seconds pass, well beyond the 700 ms limit. One reply has an open body, the other
 * never comes.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { getDataKlineJson } from '#services/data/dataKlineClient.ts'
import { afterFirstBars, beginWaitForFirstBars, limitWaitForFirstBars } from './firstBars.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers().unstubAllGlobals())

/** Asks for bars, and begins the wait for them. */
async function startPage(reply: Promise<Response>) {
  vi.stubGlobal('fetch', () => reply)
  // Only the end of the read counts here, so a failure on the empty body is swallowed.
  const read = getDataKlineJson('/v5/k/bars?instrument_id=cn.stock.sse.600519').catch(() => {})
  const loadRest = vi.fn<() => void>()
  beginWaitForFirstBars()
  void afterFirstBars().then(loadRest)
  limitWaitForFirstBars()
  await vi.advanceTimersByTimeAsync(3000)
  return { read, loadRest }
}

test('the rest of the page waits while the first bars are arriving, however slow the line', async () => {
  const { readable, writable } = new TransformStream<Uint8Array, Uint8Array>()
  const { read, loadRest } = await startPage(Promise.resolve(new Response(readable)))
  expect(loadRest).not.toHaveBeenCalled()
  await writable.close()
  await read
  // The wait ends in a timer that is set after the read, so the fake clock must move once more.
  await vi.advanceTimersByTimeAsync(10)
  expect(loadRest).toHaveBeenCalledOnce()
})

test('the rest of the page does not wait for a service that has not answered', async () => {
  const { loadRest } = await startPage(new Promise(() => {}))
  expect(loadRest).toHaveBeenCalledOnce()
})
