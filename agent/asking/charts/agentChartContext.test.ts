/*
 * Sets the workspace store and the intraday minutes by hand, then checks how the active chart is
 * described or why it is refused. No test mounts a chart, so a visible range can come only from
 * shownMinutes or, for an empty chart, from the clock.
 */
import { beforeEach, expect, test } from 'vitest'
import { shownMinutes } from '#chart/host/intraday/shownMinutes.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { openTestPage } from '#services/page.testing.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { captureAgentChartContext } from './agentChartContext.ts'
import { captureChartContext } from './AgentRangeSelection.ts'

const MOUTAI: StockInfo = {
  code: '600519',
  name: 'Moutai',
  market: 'SH',
  type: 'stock',
  instrumentId: 'cn.stock.sse.600519',
}

beforeEach(() => openTestPage())

test('the intraday view is described by the minutes that it shows, and nobody waits for bars that never load', () => {
  const capture = (timeframe: string) => {
    useAppStore.setState({ currentSymbol: MOUTAI, timeframe, activeChartIndex: 0 })
    return captureAgentChartContext(useAppStore.getState())
  }
  // Neither timeframe has a session or bars. Only '1d' counts as loading, because bars are never
  // awaited for '1s'.
  expect([capture('1d'), capture('1s')]).toEqual([
    { ok: false, reason: 'loading' },
    { ok: false, reason: 'range' },
  ])
  shownMinutes.set('chart-0', 'loading')
  expect(capture('intraday')).toEqual({ ok: false, reason: 'loading' })
  // Months count from 0, so this is 5 March, 09:30 to 15:00 in Shanghai.
  const range = { fromMs: Date.UTC(2024, 2, 5, 1, 30), toMs: Date.UTC(2024, 2, 5, 7) }
  shownMinutes.set('chart-0', range)
  expect(captureChartContext()).toMatchObject({
    instrumentId: MOUTAI.instrumentId,
    interval: 'intraday',
    visibleFromMs: range.fromMs,
    visibleToMs: range.toMs,
  })
})

test('a share that has yet to trade is described, though its chart has no bars', () => {
  useAppStore.setState({ currentSymbol: MOUTAI, timeframe: '1d', activeChartIndex: 0 })
  const { beginChartSessionRequest, replaceChartSessionCandles, finishChartSessionRequest } = useAppStore.getState()
  const requestId = beginChartSessionRequest('chart-0', MOUTAI, '1d')
  // The request is still running, so an empty chart proves nothing yet.
  expect(captureChartContext()).toBeNull()
  replaceChartSessionCandles('chart-0', [], { requestId, emptyMessage: 'No bars' })
  finishChartSessionRequest('chart-0', requestId)
  // With the empty message set and loading over, emptyChartContext steps in with the last 24 hours
  // as the range.
  expect(captureChartContext()).toMatchObject({ instrumentId: MOUTAI.instrumentId, interval: '1d' })
})
