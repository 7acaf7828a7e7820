/*
 * Checks whole reports on made-up bars and, apart from them, how a bullish pattern is settled
 * against a bearish one. Most tests hand bars to `reportOn` and look at a few fields of the
 * result. Several share one random walk, as it is or as slices and scaled copies, so no test may
 * change it.
 */
import { expect, test } from 'vitest'
import { barsOf } from '#chart/indicators/calculators/bars.testing.ts'
import { randomWalk } from '#chart/indicators/engine/randomWalk.testing.ts'
import { sliceBars, type BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { PatternRecord, PatternType } from './patterns/DetectedPattern.ts'
import { buildDetectorSeries } from './patterns/DetectedPattern.ts'
import { resolvePatternConflicts } from './patterns/settlePatterns.ts'
import { reportOn } from './report.testing.ts'
import { computeReportIndicators } from './ReportIndicators.ts'
import { loadReportTexts } from './reportTexts.ts'
import * as formulas from '#chart/indicators/engine/indicatorFormulas.ts'

const WALK = randomWalk(300)
/**
 * A value of 100 becomes `price`, and the others keep their proportion to it. Volume is that of
 * the walk itself, not a copy.
 */
const scaled = (price: number): BarColumns => {
  const by = (column: Float64Array) => column.map((value) => (value * price) / 100)
  return { ...WALK, open: by(WALK.open), high: by(WALK.high), low: by(WALK.low), close: by(WALK.close) }
}
/**
 * Twenty closes at 10, then ten that each gain a tenth, rounded to cents: 11, 12.1, 13.31, 14.64
 * and so on.
 */
const limitUps = Array.from({ length: 30 }, (_, i) => (i < 20 ? 10 : Number((10 * 1.1 ** (i - 19)).toFixed(2))))

// Nine bars get the insufficient report, ten the shortest full one. Nineteen and twenty lie on
// either side of the Bollinger period, so the shorter input has to do without bands.
test.each<[name: string, bars: BarColumns]>([
  ['9 bars', sliceBars(WALK, 0, 9)],
  ['10 bars', sliceBars(WALK, 0, 10)],
  ['19 bars', sliceBars(WALK, 0, 19)],
  ['20 bars', sliceBars(WALK, 0, 20)],
  ['300 bars', WALK],
  ['no volume', { ...WALK, volume: new Float64Array(300) }],
  ['a suspended share', barsOf(Array.from({ length: 300 }, () => ({ close: 10.1, volume: 0 })))],
  ['limit-up days', barsOf(limitUps)],
  ['a price of 0.00002', scaled(0.00002)],
  ['a price of 60,000', scaled(60_000)],
])('%s make a report without gaps', (_, bars) => {
  const report = reportOn(bars)
  const price = bars.close.at(-1)!
  // Stringifying drops undefined properties, so an absent support or resistance passes.
  const texts = JSON.stringify(report)
  // An empty number becomes null, and a text without its value keeps its braces.
  expect(texts).not.toMatch(/null|\{\w+\}|logicUi|analysisData/)
  for (const { price: level } of report.supportLevels) expect(level).toBeLessThan(price)
  for (const { price: level } of report.resistanceLevels) expect(level).toBeGreaterThan(price)
})

// Twelve bars are enough for a full report but too few for the histogram fallback, so neither way
// yields a level.
test('a missing level gives no signal', () => {
  const { support, summary, signals } = reportOn(barsOf(Array.from({ length: 12 }, () => 10)))
  expect({ support, summary, signals }).toMatchObject({
    support: undefined,
    summary: expect.stringContaining('Support —, resistance —.'),
    signals: [],
  })
})

test('prices are told with the decimals of their instrument', () => {
  expect(reportOn(scaled(0.00002)).summary).toMatch(/Support 0\.0000\d{3,}/)
})

// 10.1 has no exact binary form, so averages of equal closes can differ in their last digits. Such
// a remainder must not count as a move.
test('rounding gives a suspended share no direction', () => {
  const { trendAnalysis, volatilityAnalysis } = reportOn(barsOf(Array.from({ length: 80 }, () => 10.1)))
  expect(trendAnalysis).toMatchObject({ maAlignment: 'bullish', direction: 'sideways' })
  expect(volatilityAnalysis).toMatchObject({ zScore: 0, bollState: 'normal' })
})

// The first 25 volumes are equal and the next four rise by one each. The expected 28 counts each
// step between the 29 closed bars, so an equal volume does not end the run. Once the last bar
// counts as closed, its volume of 1 does.
test('a run of rising volumes goes on while a bar forms', () => {
  const bars = barsOf(Array.from({ length: 30 }, (_, i) => ({ volume: i === 29 ? 1 : 100 + Math.max(0, i - 24) })))
  const runOf = (closedCount: number) => reportOn(bars, { closedCount }).volumeAnalysis.consecutiveLabel
  expect([runOf(29), runOf(30)]).toEqual(['Volume rose 28 bars in a row', 'none'])
})

test('another language changes the texts alone', async () => {
  const japanese = reportOn(WALK, { translate: await loadReportTexts('ja') })
  const figuresOf = (report: object) =>
    JSON.stringify(report, (key, value: unknown) =>
      ['name', 'description', 'summary', 'signals', 'details', 'priceVsMa'].includes(key) || key.endsWith('Label')
        ? undefined
        : value,
    )
  expect(figuresOf(japanese)).toBe(figuresOf(reportOn(WALK)))
  expect(japanese.summary).toMatch(/^総合スコアは\d+（[^a-zA-Z]+）/)
})

const found = (type: PatternType, strength: number, position = 20): PatternRecord => {
  return { patternId: 'doji', type, strength, position, startPosition: undefined, message: undefined }
}

// Five points apart, the two become one neutral pattern weaker than both. Fifteen apart, the
// stronger stays whole, while the weaker drops from 75 to 53 one bar away and vanishes on the same
// bar.
test.each([
  { bull: found('bullish', 70), bear: found('bearish', 65), left: [['neutral', 39]] },
  {
    bull: found('bullish', 90),
    bear: found('bearish', 75, 21),
    left: [
      ['bullish', 90],
      ['bearish', 53],
    ],
  },
  { bull: found('bullish', 90), bear: found('bearish', 75), left: [['bullish', 90]] },
])('$bull.strength against $bear.strength leaves $left', ({ bull, bear, left }) => {
  const bars = barsOf(Array.from({ length: 40 }, () => 10))
  const series = buildDetectorSeries(bars, computeReportIndicators(bars, formulas))
  const window = { windowCenter: 20, bullish: [bull], bearish: [bear], neutral: [] }
  expect(resolvePatternConflicts(window, series).map(({ type, strength }) => [type, strength])).toEqual(left)
})
