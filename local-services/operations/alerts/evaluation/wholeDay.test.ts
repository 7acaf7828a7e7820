// The rules that the editor makes, over a whole day of markets with a break, an auction and a night.
import { expect, test, vi } from 'vitest'
import { indicatorEngine } from '#chart/indicators/engine/IndicatorEngine.ts'
import { buildAlertInputFromPicks } from '#features/alerts/editor/alertInput.ts'
import {
  ALERT_CONDITION_PRESETS,
  applyConditionPreset,
  newCrossCondition,
  type ConditionPreset,
} from '#features/alerts/editor/conditionPresets.ts'
import { newAlert } from '#features/alerts/rules/normalizeAlert.ts'
import { toColumns } from '#local-services/data/bars/Series.ts'
import { market } from '#local-services/data/dataService.testing.ts'
import { TICK_MS } from '#local-services/market/prices/DayPath.ts'
import type { MarketQuote } from '#local-services/market/readings/readQuote.ts'
import { instrumentOf, openAlerts, ruleOf } from '#local-services/operations/alerts/alerts.testing.ts'
import { ALERT_INDICATORS, type AlertIndicator } from '#packages/core/alerts/alertIndicators.ts'
import { buildCloudAlertPayload } from '#packages/core/alerts/cloudAlertPayload.ts'
import { DAY_MS, HOUR_MS, MINUTE_MS } from '#packages/core/markets/zones/days.ts'

const START_MS = Date.parse('2026-03-02T14:00:00+08:00')
const END_MS = START_MS + DAY_MS
const STEP_MS = 30_000
const GOLD_FUTURES = 'AU9999.SHF'

/** As a chart computes them: the engine's type, its parameters, the only line, and the two lines that cross. */
const CHARTED: Record<AlertIndicator, [string, object, string, string[]?]> = {
  MACD: ['MACD', {}, '', ['dif', 'dea']],
  KDJ: ['KDJ', { period: 9 }, '', ['k', 'd']],
  RSI: ['RSI', { period: 14 }, 'rsi'],
  BOLL: ['BOLL', { period: 20, stdDev: 2 }, ''],
  MA: ['MA', { periods: [5, 20] }, 'ma20', ['ma5', 'ma20']],
  EMA: ['EMA', { periods: [20] }, 'ema20'],
  CCI: ['CCI', { period: 20 }, 'cci'],
  WR: ['WILLR', { period: 14 }, 'willr'],
  BIAS: ['BIAS', { period: 6 }, 'bias'],
}

function expectedHits(symbol: string, indicator: AlertIndicator, preset: ConditionPreset): number[] {
  const { bars } = market.bars(instrumentOf(symbol), { interval: '5m', nowMs: END_MS, limit: 1200 })
  const [type, params, onlyLine, pair = []] = CHARTED[indicator]
  const { values } = indicatorEngine.calculate(type, toColumns(bars), { ...params })
  const beginnings = (holds: (index: number) => boolean) =>
    bars.flatMap(({ endMs }, i) => (endMs > START_MS && endMs <= END_MS && holds(i) && !holds(i - 1) ? endMs : []))
  if ('direction' in preset) {
    const gap = (i: number) => values[pair[0]!]![i]! - values[pair[1]!]![i]!
    const [golden, death] = [beginnings((i) => gap(i) > 0), beginnings((i) => gap(i) < 0)]
    return { golden, death, both: [...golden, ...death].sort((a, b) => a - b) }[preset.direction]
  }
  const { line = onlyLine, operator, threshold } = preset
  const distance = (i: number) =>
    threshold === undefined ? bars[i]!.close - values[line]![i]! : values[line]![i]! - threshold
  return beginnings((i) => (operator === 'crossing_up' ? distance(i) >= 0 : distance(i) <= 0))
}

test.each(['600519.SH', GOLD_FUTURES])(
  'on %s every preset hits where a chart shows it, also when the service is killed',
  async (symbol) => {
    const cases = ALERT_INDICATORS.flatMap((indicator) =>
      ALERT_CONDITION_PRESETS[indicator].map((preset) => {
        const condition = applyConditionPreset(newCrossCondition('c', 'macd_dif_dea'), indicator, preset.id)
        const alert = newAlert({
          code: symbol,
          ...buildAlertInputFromPicks([{ type: 'indicator', condition }], '5m', 'every_time'),
        })
        const rule = { ...buildCloudAlertPayload(alert), clientId: `${indicator} ${preset.id}` }
        return { rule, times: expectedHits(symbol, indicator, preset) }
      }),
    )
    const { services, sync, jumpTo, hitTimes } = await openAlerts(START_MS)
    await sync(cases.map(({ rule }) => rule))
    vi.spyOn(console, 'error').mockImplementation(() => {})
    const allTimes = [...new Set(cases.flatMap(({ times }) => times))]
    const [beforeCommit, afterCommit] = [allTimes.slice(0, 2), allTimes.slice(2, 4)]

    for (let atMs = START_MS + STEP_MS; atMs <= END_MS; atMs += STEP_MS) {
      if (beforeCommit.includes(atMs)) {
        vi.spyOn(services.operations.events, 'publish').mockImplementation(() => {
          throw new Error('Killed')
        })
      }
      await jumpTo(atMs)
      if (!beforeCommit.includes(atMs) && !afterCommit.includes(atMs)) continue
      // A killed service has not stored how far it came.
      vi.spyOn(services.operations.alerts.evaluator, 'checkedUntilMs', 'get').mockReturnValue(atMs - STEP_MS)
      await services.restart()
    }
    await jumpTo(END_MS)
    expect(await hitTimes()).toEqual(Object.fromEntries(cases.map(({ rule, times }) => [rule.clientId, times])))
  },
)

test.each([
  { symbol: '600519.SH', mode: 'running' },
  { symbol: '600519.SH', mode: 'stopped' },
  { symbol: GOLD_FUTURES, mode: 'running' },
  { symbol: GOLD_FUTURES, mode: 'stopped' },
])(
  "on $symbol a gap, a day's very high and a new day's volume hit at their tick while $mode",
  async ({ symbol, mode }) => {
    const fromMs = START_MS + 2 * HOUR_MS
    const ticks = Array.from({ length: (END_MS - fromMs) / TICK_MS + 1 }, (_, index) => fromMs + index * TICK_MS)
    const quotes = ticks.map((atMs) => market.quote(instrumentOf(symbol), atMs))
    const closing = quotes[0]!
    const opening = quotes.find(({ last }) => last !== closing.last)!
    const inGap = (closing.last + opening.last) / 2
    const high = Math.max(...quotes.map(({ last }) => last))
    const isUp = opening.last > inGap
    const cases: [string, string, object, (quote: MarketQuote) => boolean][] = [
      ['gap', isUp ? 'price_above' : 'price_below', { price: inGap }, ({ last }) => last > inGap === isUp],
      ['high', 'price_above', { price: high }, ({ last }) => last >= high],
      ['volume', 'volume_above', { volume: 1 }, ({ volume }) => volume >= 1],
    ]
    const { sync, jumpTo, hitTimes } = await openAlerts(fromMs)
    await sync(cases.map(([id, type, params]) => ruleOf(id, type, { ...params, frequency: 'once' }, { symbol })))
    if (mode === 'running') for (let atMs = fromMs; atMs < END_MS; atMs += MINUTE_MS) await jumpTo(atMs)
    await jumpTo(END_MS)
    const firstHit = (holds: (quote: MarketQuote) => boolean) =>
      ticks.filter((_, i) => i > 0 && holds(quotes[i]!) && !holds(quotes[i - 1]!)).slice(0, 1)
    expect(await hitTimes()).toEqual(Object.fromEntries(cases.map(([id, , , holds]) => [id, firstHit(holds)])))
  },
)

test.each([{ mode: 'running' }, { mode: 'stopped' }])(
  "a day that opens beyond a change's level hits anew while $mode, though the day before has ended there",
  async ({ mode }) => {
    const symbol = '600792.SH'
    const auctionMs = Date.parse('2026-03-03T09:25:00+08:00')
    const afternoonMs = Date.parse('2026-03-02T14:00:00+08:00')
    const { sync, jumpTo, hitTimes } = await openAlerts(afternoonMs)
    const onceADay = { changePercent: 1, operator: 'greater_than', cooldownMs: DAY_MS }
    await sync([ruleOf('daily', 'change_above', onceADay, { symbol })])
    await jumpTo(Date.parse('2026-03-02T15:10:00+08:00'))
    await sync([ruleOf('up', 'change_above', { changePercent: 1 }, { symbol })])
    if (mode === 'running') for (let hour = 17; hour > 0; hour--) await jumpTo(auctionMs - hour * HOUR_MS)
    await jumpTo(auctionMs + 20_000)
    await jumpTo(auctionMs + 6 * HOUR_MS)
    expect(await hitTimes()).toEqual({ up: [auctionMs], daily: [afternoonMs, auctionMs] })
  },
)
