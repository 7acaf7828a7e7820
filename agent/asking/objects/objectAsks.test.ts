import { beforeEach, expect, onTestFinished, test } from 'vitest'
import { presetQuestionText } from '#agent/asking/entry/askScenes.ts'
import { speak } from '#app/i18n/speak.testing.ts'
import type { ChartController } from '#chart/engine/ChartController.ts'
import { chartSyncManager } from '#chart/host/linking/ChartSyncManager.ts'
import { canonicalSymbolKey } from '#packages/core/instruments/canonicalSymbolKey.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { DAY_MS } from '#packages/core/markets/zones/days.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { auctionObjectEntry, auctionStripAskPayload } from './auctionAsk.ts'
import type { ChartAskPayload } from './ChartAskPayload.ts'
import { compareAskPayload } from './compareAsk.ts'
import { drawingAskPayload } from './drawingAsk.ts'
import { indicatorAskPayload, indicatorObjectEntry, indicatorParamsText } from './indicatorAsk.ts'
import { resonanceAskPayload } from './resonanceAsk.ts'
import { timeframeAskLabel } from './timeframeAskLabel.ts'
import { wyckoffObjectEntry } from './wyckoffAsk.ts'

const STOCK: StockInfo = {
  code: '600519',
  market: 'SH',
  type: 'stock',
  name: 'Lanchuan Spirits',
  instrumentId: 'cn.stock.sse.600519',
}
/**
 * Has the same name as `STOCK`, so only the code tells the two apart in the question about a
 * comparison.
 */
const OTHER: StockInfo = { ...STOCK, code: '000858', market: 'SZ', instrumentId: 'cn.stock.szse.000858' }
/**
 * The fields that an entry shares with its input, so that the expected entries can spread them
 * too.
 */
const BASE = { instrumentId: 'cn.stock.sse.600519', interval: '1d', adjustment: 'qfq' }
/**
 * Months count from 0 here: this is 2 March 2026, 01:30 UTC, which is 09:30 in Shanghai.
 */
const DAY = Date.UTC(2026, 2, 2, 1, 30)

const comparison = {
  main: STOCK,
  other: OTHER,
  range: '2026-03-02',
  mainChange: '+1.00%',
  otherChange: '−0.50%',
  fromMs: DAY,
  toMs: DAY,
  interval: '1d',
  chartIndex: 0,
}
/**
 * Has no points, so each case brings its own.
 */
const drawing = { stock: STOCK, timeframe: '1d', tool: 'Trend line', chartIndex: 0, type: 'trendLine' }
/**
 * The blank change and volume ratio are missing from the expected question, which names just the
 * price and the turnover.
 */
const auction = { stock: STOCK, date: '2026-03-02', price: '1400.50', change: '', volumeRatio: '', amount: '3.4M' }
const macd = { id: 'MACD', params: {}, values: [{ label: 'DIF', value: 1.2 }] }

// The expected questions and labels are English.
beforeEach(() => speak('en'))

// The payloads are functions because the table is built before `beforeEach` has set the language,
// and their texts are translated as they are made.
test.each<{ payloadOf: () => ChartAskPayload | null; question: string }>([
  {
    // Both points share a time but differ in price. A trend line is described by its prices, so
    // both show up.
    payloadOf: () =>
      drawingAskPayload({
        ...drawing,
        points: [
          { time: DAY, price: 1400.5 },
          { time: DAY, price: 1500 },
        ],
      }),
    question: 'The drawing "Trend line" on Lanchuan Spirits, Daily (1400.50, 1500.00)',
  },
  {
    // The parameters go through `indicatorParamsText`, so this case covers their order and format
    // as well.
    payloadOf: () =>
      indicatorAskPayload({
        stock: STOCK,
        indicator: 'MACD',
        params: indicatorParamsText('MACD', { fast: 12, slow: 26, signal: 9 }),
        value: 'DIF 1.20',
        detail: macd,
        chartIndex: 0,
      }),
    question: 'The indicator MACD (12, 26, 9) of Lanchuan Spirits at DIF 1.20',
  },
  {
    // The larger side gives the count, 3, and 1 − 3 is negative, so the indicators point down.
    payloadOf: () => resonanceAskPayload({ stock: STOCK, longVotes: 1, shortVotes: 3, total: 5, chartIndex: 0 }),
    question: 'The resonance on Lanchuan Spirits: 3 of 5 indicators point down',
  },
  {
    // A tie has no `bias`, which leads to the wording with "on each side".
    payloadOf: () => resonanceAskPayload({ stock: STOCK, longVotes: 2, shortVotes: 2, total: 5, chartIndex: 0 }),
    question: 'The resonance on Lanchuan Spirits: 2 of 5 indicators on each side',
  },
  {
    payloadOf: () => compareAskPayload(comparison),
    question: 'Lanchuan Spirits · 600519.SH +1.00% and Lanchuan Spirits · 000858.SZ −0.50% over 2026-03-02',
  },
  {
    payloadOf: () => auctionStripAskPayload({ ...auction, chartIndex: 0 }),
    question: 'The call auction of Lanchuan Spirits on 2026-03-02 (price 1400.50, turnover 3.4M)',
  },
])('a question names what the screen shows: $question', ({ payloadOf, question }) => {
  // A payload that is null fails the test here, before the question is compared.
  const { scene, values, mentions } = payloadOf()!
  expect(presetQuestionText(scene, 'custom', values, { mentions }).subject).toBe(question)
})

// These payloads are made along with the table, before the language is set. That is enough here,
// since null holds no text.
test.each([
  {
    name: 'an indicator without values',
    payload: indicatorAskPayload({
      stock: STOCK,
      indicator: 'MACD',
      params: '12',
      value: ' ',
      detail: macd,
      chartIndex: 0,
    }),
  },
  { name: 'a note', payload: drawingAskPayload({ ...drawing, type: 'noteText', points: [{ time: DAY, price: 1 }] }) },
  { name: 'a drawing without points', payload: drawingAskPayload({ ...drawing, points: [] }) },
  {
    name: 'a vote without voters',
    payload: resonanceAskPayload({ stock: STOCK, longVotes: 0, shortVotes: 0, total: 0, chartIndex: 0 }),
  },
  { name: 'an instrument beside itself', payload: compareAskPayload({ ...comparison, other: STOCK }) },
  { name: 'an auction without a price', payload: auctionStripAskPayload({ ...auction, price: '', chartIndex: 0 }) },
])('$name is not asked about', ({ payload }) => {
  expect(payload).toBeNull()
})

test('what goes with a question holds the numbers that make sense, and nothing without them', () => {
  const indicator = { ...BASE, id: 'MA', name: 'Averages', params: { period: [5, 10, 20] }, atMs: DAY }
  const event = { type: 'SC', timeMs: DAY, price: 10 }
  // Twelve events: one without a usable price, then eleven priced 0 to 10. The last eight, priced
  // 3 to 10, are expected.
  const events = [{ ...event, price: NaN }, ...Array.from({ length: 11 }, (_, index) => ({ ...event, price: index }))]
  // Complete figures, of which the cases below replace one at a time. A volume ratio of null is
  // kept as null and NaN is dropped, but an amount of null leaves no entry at all.
  const figures = { ...BASE, interval: 'intraday', date: '2026-03-02', price: 10, changePct: 1, amount: 5 }
  // `toEqual` treats a key that holds undefined like a missing one, so it does not tell the two
  // apart.
  expect({
    averages: indicatorObjectEntry({
      ...indicator,
      readings: [
        { label: 'MA5', value: 9 },
        { label: 'MA10', value: NaN },
      ],
    }),
    noReading: indicatorObjectEntry({ ...indicator, readings: [] }),
    wyckoff: wyckoffObjectEntry({ ...BASE, phase: 'C', events })?.['wyckoff'],
    noRatio: auctionObjectEntry({ ...figures, volumeRatio: null })?.['auction'],
    badRatio: auctionObjectEntry({ ...figures, volumeRatio: NaN })?.['auction'],
    noAmount: auctionObjectEntry({ ...figures, amount: null }),
  }).toEqual({
    averages: {
      kind: 'chart_object',
      object: 'indicator',
      ...BASE,
      indicator: {
        id: 'MA',
        name: 'Averages',
        params: [
          { name: 'period', value: 5 },
          { name: 'period2', value: 10 },
          { name: 'period3', value: 20 },
        ],
        readings: [{ label: 'MA5', value: 9 }],
        atMs: DAY,
      },
    },
    noReading: null,
    wyckoff: { phase: 'C', events: events.slice(-8) },
    noRatio: { date: '2026-03-02', price: 10, changePct: 1, amount: 5, volumeRatio: null },
    badRatio: { date: '2026-03-02', price: 10, changePct: 1, amount: 5 },
    noAmount: null,
  })
})

test('in a replay, a vote belongs to the last bar that the replay shows', () => {
  // Three daily bars, of which the replay shows those up to index 1. The expected time is
  // therefore that of the middle bar, `DAY + DAY_MS`.
  const time = Float64Array.of(DAY, DAY + DAY_MS, DAY + 2 * DAY_MS)
  // Offers only what this test needs of a viewport, hence the cast when it is registered.
  const viewport = { getAllCandles: () => ({ time, length: time.length }), getClipIndex: () => 1 }
  const session = { seriesSymbolKey: canonicalSymbolKey(STOCK), seriesTimeframe: '1d' }
  chartSyncManager.register('chart-0', { getViewport: () => viewport } as unknown as ChartController)
  useAppStore.setState({ currentSymbol: STOCK, chartSessions: { 'chart-0': session as never } })
  // The manager is shared, so the chart has to go again even when the test fails.
  onTestFinished(() => chartSyncManager.unregister('chart-0'))
  const payload = resonanceAskPayload({ stock: STOCK, longVotes: 3, shortVotes: 1, total: 5, chartIndex: 0 })
  // The neutral votes are what remains of the total: 5 − 3 − 1 = 1.
  expect(payload?.extras().data?.['resonance']).toEqual({
    long: 3,
    short: 1,
    neutral: 1,
    total: 5,
    atMs: DAY + DAY_MS,
  })
})

// Covers a plain timeframe, custom ones, minutes that add up to an hour, and the empty text, which
// stays empty.
test.each([
  ['1d', 'Daily'],
  ['custom_2H', '2 h'],
  ['custom_5D', '5 d'],
  ['60m', '1 h'],
  ['', ''],
])('the timeframe "%s" is called "%s"', (timeframe, label) => {
  expect(timeframeAskLabel(timeframe)).toBe(label)
})
