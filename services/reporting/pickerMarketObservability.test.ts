/*
 * Exercises event recording, render watches, click memory and timeframe names against a fake clock
 * and a stubbed fetch. Events pass through the real queue and sending code, so the assertions look
 * at the bodies that would reach the network.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import type { AnalyticsEvent } from '#packages/core/wire/operationsRoutes.ts'
import {
  beginPickerInteraction,
  normalizeObservabilityTimeframe,
  recentPickerClick,
  recordPickerMarketEvent,
  recordPickerSymbolClick,
  watchKlineRenderAck,
} from './pickerMarketObservability.ts'

const OPEN = { event: 'picker.open', result: 'success', interactionId: 'one' } as const

/**
 * Call it before anything that starts a timer or reads the time, so that the fake clock governs
 * it. The returned array fills as requests are made, so read it after advancing the clock.
 */
function collectEvents(): AnalyticsEvent[] {
  const sent: AnalyticsEvent[] = []
  vi.useFakeTimers()
  vi.stubGlobal('fetch', async (_: string, { body }: { body: string }) => {
    sent.push(JSON.parse(body) as AnalyticsEvent)
    return Response.json({ success: true })
  })
  onTestFinished(() => {
    vi.unstubAllGlobals()
    vi.useRealTimers()
  })
  return sent
}

test('successes wait for a batch, and only their known fields leave the page', async () => {
  const sent = collectEvents()
  const withStranger = { ...OPEN, symbolName: 'x'.repeat(300), durationMs: -5, keyword: 'typed' }
  recordPickerMarketEvent(withStranger)
  // A blank identifier makes the whole event unusable, so it adds nothing to the batch expected
  // below.
  recordPickerMarketEvent({ ...OPEN, interactionId: ' ' })
  await vi.advanceTimersByTimeAsync(4900)
  expect(sent).toEqual([])
  // The total is now 5100 ms, just past the batch delay of 5000 ms.
  await vi.advanceTimersByTimeAsync(200)
  expect(sent.map(({ metadata }) => metadata)).toEqual([
    { result: 'success', interactionId: 'one', symbolName: 'x'.repeat(128), durationMs: 0, clientBuildId: 'unknown' },
  ])
})

test('a render that is not acknowledged after its watch began is reported at once', async () => {
  const sent = collectEvents()
  const render = (symbol: string) => ({ interactionId: 'one', symbol, timeframe: '1d', rowCount: 5 })
  const acknowledge = (symbol: string) =>
    recordPickerMarketEvent({ ...render(symbol), event: 'market.kline.render', result: 'success' })
  // This acknowledgement comes before its watch exists, so it strikes off nothing and the AAPL
  // watch runs out.
  acknowledge('AAPL')
  watchKlineRenderAck(render('AAPL'))
  watchKlineRenderAck(render('600519.SH'))
  acknowledge('600519.SH')
  // 3500 ms exceeds the render wait of 3000 ms but not the batch delay, so the failure can only
  // have arrived by its immediate flush. Queued successes travel with it, hence the filter.
  await vi.advanceTimersByTimeAsync(3500)
  expect(sent.map(({ metadata }) => metadata).filter((fields) => fields?.['failureClass'])).toMatchObject([
    { symbol: 'AAPL' },
  ])
})

test('a click is remembered for two minutes', () => {
  collectEvents()
  const interactionId = beginPickerInteraction()
  recordPickerSymbolClick({ code: 'AAPL' }, { categoryKey: 'global' })
  recordPickerSymbolClick({ code: '00700', market: 'HK' }, { categoryKey: 'hk' })
  // Moving the system time fires no timers. The click is 119 s old here and 121 s after the next
  // move, on either side of the 120 s limit.
  vi.setSystemTime(Date.now() + 119_000)
  expect(recentPickerClick('AAPL')).toMatchObject({ interactionId, categoryKey: 'global' })
  expect(recentPickerClick('00700.HK')).toMatchObject({ categoryKey: 'hk' })
  vi.setSystemTime(Date.now() + 2000)
  expect(recentPickerClick('AAPL')).toBeUndefined()
})

test.each([
  ['custom_15m', 'custom'],
  ['custom_0m', undefined],
  ['1mo', '1M'],
  ['1m', '1m'],
  ['3d', undefined],
])('the timeframe %s counts as %s', (timeframe, bucket) => {
  expect(normalizeObservabilityTimeframe(timeframe)).toBe(bucket)
})
