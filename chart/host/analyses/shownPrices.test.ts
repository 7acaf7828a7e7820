/*
 * Runs a chart through a market opening and checks that what is derived from its prices fits the
 * prices shown. Each case opens a daily chart a minute before the opening and compares a pattern
 * feed that was running by then with one started afterwards. The same candles then go through the
 * limit marks, which are held against the simulated market's own limits, and the last close
 * through the position sizing.
 */
import { expect, onTestFinished, test } from 'vitest'
import {
  computePositionQuantity,
  DEFAULT_POSITION_CONFIG,
  sizingForLot,
} from '#chart/drawings/measures/positionSizing.ts'
import { ChartBars } from '#chart/engine/bars/ChartBars.ts'
import { applyLimitFlags, fillPrevCloseInBatch, limitRuleFor } from '#chart/engine/bars/limitFlags.ts'
import type { HostedChart } from '#chart/host/HostedChart.ts'
import { market } from '#local-services/data/dataService.testing.ts'
import { openCharts, sessionOf, SETTLE_MS } from '#market-data/charts/charts.testing.ts'
import { pass } from '#market-data/dataService.testing.ts'
import type { PatternScanResult } from '#packages/core/analysis/patterns.ts'
import { MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { DATA_ROUTES } from '#packages/core/wire/dataRoutes.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { useChartPreferencesStore } from '#state/preferences/useChartPreferencesStore.ts'
import { followServerAnalysis } from './useRecognition.ts'

/** A payout comes with the opening. It lowers the earlier prices of this share by a quarter. */
const MAINLAND_SHARE = { symbol: '600967.SH', opening: '2026-06-30T09:30+08:00', lotSize: 100, limitCloses: 23 }
const AMERICAN_SHARE = { symbol: 'AAPL', opening: '2026-06-08T09:30-04:00', lotSize: 1, limitCloses: 0 }
const ANY_MORNING = { adjustment: 'qfq', opening: '2026-06-08T09:30+08:00', limitCloses: 0 } as const

/**
 * Starts a pattern feed on a bare object that has just the chart fields the feed reads. The
 * returned function gives the latest structures, or undefined before a result.
 */
function followPatterns(): () => PatternScanResult['structures'] | undefined {
  let shown: PatternScanResult | null = null
  const chart = { chartIndex: 0, chartId: 'chart-0' }
  // A getter reads the session anew on each access. A plain property would keep the feed on the
  // session of the start.
  Object.defineProperty(chart, 'session', { get: () => sessionOf() })
  const follow = followServerAnalysis<PatternScanResult>(DATA_ROUTES.patterns)
  onTestFinished(follow(chart as HostedChart, ({ result }) => (shown = result)))
  return () => shown?.structures
}

// Two shares with three adjustments each and two pairs with one make eight runs.
test.each([
  ...[MAINLAND_SHARE, AMERICAN_SHARE].flatMap((share) =>
    (['none', 'qfq', 'hfq'] as const).map((adjustment) => ({ ...share, adjustment })),
  ),
  { ...ANY_MORNING, symbol: 'BTC/USDT', lotSize: 0.00001 },
  { ...ANY_MORNING, symbol: 'EUR/USD', lotSize: 1 },
])(
  'patterns, limit marks and position sizes of $symbol fit the prices that are shown ($adjustment)',
  async ({ symbol, adjustment, opening, lotSize, limitCloses }) => {
    useChartPreferencesStore.getState().setKlineAdjust(adjustment)
    const { stock } = await openCharts({ nowMs: Date.parse(opening) - MINUTE_MS, symbol, timeframe: '1d' })
    useAuthStore.setState({ isLoggedIn: true })
    const keptOpen = followPatterns()
    // The clock now stands one minute after the opening, so the first feed has lived through it
    // and the second starts behind it.
    await pass(2 * MINUTE_MS)
    const openedNow = followPatterns()
    await pass(SETTLE_MS)
    // Two empty lists would also be equal, and the comparison below would prove nothing.
    expect(openedNow()!.length).toBeGreaterThan(0)
    expect(keptOpen()).toEqual(openedNow())

    const { candles } = sessionOf()
    const instrument = market.catalogueAt(Date.now()).find(stock.instrumentId!)!
    // Tells from the market's own record whether a day closed at its upper or lower limit. A day
    // without limits counts as false.
    const closesAtLimit = (time: number) => {
      const day = market.day(instrument, instrument.schedule.dayOfDailyBar(time), Date.now())
      return !!day?.limits && (day.close === day.limits.up || day.close === day.limits.down)
    }
    const bars = new ChartBars(candles)
    fillPrevCloseInBatch(bars)
    applyLimitFlags(bars, limitRuleFor(stock.code, stock.name, stock.market, '1d', stock.type))
    // The first bar has none before it, and the last is still open.
    const closed = candles.slice(1, -1).map(({ time }, index) => ({ time, isMarked: bars.limitFlag[index + 1] !== 0 }))
    // The expected count keeps the next check from passing just because neither side knows of a
    // limit.
    expect(closed.filter(({ isMarked }) => isMarked)).toHaveLength(limitCloses)
    expect(closed.filter(({ time, isMarked }) => isMarked !== closesAtLimit(time))).toEqual([])

    const { close } = candles.at(-1)!
    const config = { ...DEFAULT_POSITION_CONFIG, ...sizingForLot(stock.lotSize!) }
    const lots = computePositionQuantity(config, close, 0.95 * close)! / lotSize
    // The stop lies 5 % below the close. At a close of 30 and lots of 100, a lot risks 150: six
    // lots lose 900 and fit into 1000, seven lose 1050 and do not.
    const lossOf = (count: number) => count * lotSize * 0.05 * close
    // Dividing by a lot size such as 0.00001 leaves rounding errors, hence the approximate
    // comparison with a whole number.
    expect(lots).toBeCloseTo(Math.round(lots))
    expect({ isWithinRisk: lossOf(lots) <= 1000, isMost: lossOf(lots + 1) > 1000 }).toEqual({
      isWithinRisk: true,
      isMost: true,
    })
  },
)
