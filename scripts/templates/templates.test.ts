/*
 * Runs the builtin templates over one shared random walk and compares their plots, shapes and
 * orders with figures worked out apart from them. The table tests hold each template against its
 * other language and against shorter runs, and some strategies against their companion indicators.
 * Single tests then cover particular templates, and the last one switches the interface language.
 */
import { expect, test } from 'vitest'
import { speak } from '#app/i18n/speak.testing.ts'
import { computeEntry } from '#chart/indicators/computeEntry.testing.ts'
import { sliceBars, type BarColumns } from '#packages/core/bars/BarColumns.ts'
import { randomWalk } from '#chart/indicators/engine/randomWalk.testing.ts'
import type { PineExecuteOptions } from '#pine/PineExecuteOptions.ts'
import { runScript } from '#pine/samples/runScript.testing.ts'
import { AVWAP_ANCHOR_INPUT_TITLE } from '#pine/templates/templateCode.ts'
import { BUILTIN_TEMPLATES, companionIndicatorTypesOf, templateCodeForLanguage } from './builtinTemplates.ts'
import { localizedBuiltinTemplates } from './localizeScriptTemplate.ts'
import { compareStrategyTemplates } from './strategyTemplateGuides.ts'

/** Two and a half days of a coin, from midnight on. */
const BARS = randomWalk(720)
/**
 * A day has 1440 minutes, which makes 288 bars of five minutes, the timeframe of `CHART`. The 720
 * bars above are therefore 2.5 days.
 */
const BARS_OF_DAY = 288
const CHART: PineExecuteOptions = {
  timeframe: '5m',
  symbolInfo: { ticker: 'BTC/USDT', tickerId: 'BTC/USDT', market: 'FX', type: 'crypto' },
}

const englishCode = (name: string) => templateCodeForLanguage(`pine-${name}`, 'en')!
const run = (code: string, bars: BarColumns = BARS, options: PineExecuteOptions = {}) =>
  runScript(code, options, { bars, options: CHART })
const barsWhere = (conditions: boolean[]) => conditions.flatMap((holds, index) => (holds ? [index] : []))

/**
 * A simple moving average. The first `length - 1` values are NaN, and so is any window that still
 * contains a NaN, which keeps warm-up bars from counting as crossings later.
 */
function averageOf(line: Float64Array, length: number): Float64Array {
  return line.map((_, i) =>
    i + 1 < length ? NaN : line.subarray(i + 1 - length, i + 1).reduce((a, b) => a + b) / length,
  )
}

/**
 * Runs the code on the first `barCount` bars but returns only the first `shownCount` results. That
 * lets a short run be compared with the beginning of a long one.
 */
function numbersOf(code: string, barCount = BARS.length, shownCount = barCount) {
  const { errors, plots, shapes, bgcolors } = run(code, sliceBars(BARS, 0, barCount))
  return {
    errors,
    plots: plots.map(({ values }) => [...values.subarray(0, shownCount)]),
    shapes: shapes.map(({ conditions }) => barsWhere(conditions.slice(0, shownCount))),
    tints: bgcolors.map(({ colors }) => colors.slice(0, shownCount)),
  }
}

test.each(BUILTIN_TEMPLATES)(
  '$id computes the same in both languages, and never from later bars',
  ({ id, code, kind }) => {
    const english = templateCodeForLanguage(id, 'en')!
    const whole = numbersOf(code)
    expect(whole.errors).toEqual([])
    expect(run(code).meta.kind).toBe(kind)
    expect(english).not.toMatch(/\p{Script=Han}/u)
    expect(numbersOf(english)).toEqual(whole)
    // The cuts fall at the end of the first day, one bar into the second, and in the middle of it.
    // If a value depended on later bars, the short run would differ from the same stretch of the
    // full run.
    for (const barCount of [BARS_OF_DAY, BARS_OF_DAY + 1, 500]) {
      expect(numbersOf(code, barCount), `${barCount} bars`).toEqual(numbersOf(code, BARS.length, barCount))
    }
  },
)

// Each row picks the two lines whose crossing should be an entry. Some compare the close with the
// indicator, `emv-strategy` uses a constant zero, and the last two average the indicator's own
// line.
test.each([
  { name: 'kdj-strategy', lines: (values: Float64Array[]) => [values[0]!, values[1]!] },
  { name: 'sar-strategy', lines: (values: Float64Array[]) => [BARS.close, values[0]!] },
  { name: 'supertrend-strategy', lines: (values: Float64Array[]) => [BARS.close, values[0]!] },
  { name: 'emv-strategy', lines: (values: Float64Array[]) => [values[0]!, BARS.close.map(() => 0)] },
  { name: 'obv-strategy', lines: (values: Float64Array[]) => [values[0]!, averageOf(values[0]!, 20)] },
  { name: 'trix-strategy', lines: (values: Float64Array[]) => [values[0]!, averageOf(values[0]!, 9)] },
])('the entries of $name lie where its companion indicator crosses', ({ name, lines }) => {
  const [type] = companionIndicatorTypesOf(englishCode(name))
  const [line, other] = lines(Object.values(computeEntry(type!, BARS).result.values))
  // A crossing needs the line above the other now and at or below it one bar earlier, so leaving a
  // mere touch counts. Bar 0 has no earlier bar and any NaN compares as false, so neither yields a
  // crossing.
  const crossings = barsWhere(Array.from(line!, (value, i) => value > other![i]! && line![i - 1]! <= other![i - 1]!))
  // Without this, two empty lists would be equal and the test would pass without checking
  // anything.
  expect(crossings.length).toBeGreaterThan(3)
  expect(barsWhere(run(englishCode(name)).shapes[0]!.conditions)).toEqual(crossings)
})

test('the entries of bias-strategy lie where its companion indicator climbs back over the oversold level', () => {
  // The new default of -0.2 lies above the input's maximum of -1, so the maximum has to rise as
  // well.
  const code = englishCode('bias-strategy')
    .replace('input.float(-6.0,', 'input.float(-0.2,')
    .replace('maxval=-1', 'maxval=0')
  const line = Object.values(computeEntry('BIAS', BARS).result.values)[0]!
  const crossings = barsWhere(Array.from(line, (value, i) => value > -0.2 && line[i - 1]! <= -0.2))
  expect(crossings.length).toBeGreaterThan(3)
  expect(barsWhere(run(code).shapes[0]!.conditions)).toEqual(crossings)
})

test('TRIX trades nothing before its triple average exists', () => {
  const firstOrderBar = Math.min(...run(englishCode('trix-strategy')).strategyCommands.map(({ barIndex }) => barIndex))
  expect(firstOrderBar).toBeGreaterThan(3 * 14 + 9)
})

test('the VWAP restarts each day, or once at its anchor', () => {
  const code = englishCode('click-anchored-vwap')
  // The third day begins at bar 576 and is cut short at bar 720, so there are three restarts.
  expect(barsWhere(run(code).shapes[0]!.conditions)).toEqual([0, BARS_OF_DAY, 2 * BARS_OF_DAY])

  // The override is keyed by the English input title because the English code is the one being
  // run.
  const { plots, shapes } = run(code, BARS, {
    inputOverrides: new Map([[AVWAP_ANCHOR_INPUT_TITLE.en, BARS.time[100]!]]),
  })
  expect(barsWhere(shapes[0]!.conditions)).toEqual([100])
  expect(plots[0]!.values[99]).toBeNaN()
  // At the anchor the average covers a single bar, so it equals that bar's typical price whatever
  // the volume.
  expect(plots[0]!.values[100]).toBeCloseTo((BARS.high[100]! + BARS.low[100]! + BARS.close[100]!) / 3)
})

test('the pivot of a day comes from the day before', () => {
  const { high, low, close } = sliceBars(BARS, 0, BARS_OF_DAY)
  const pivots = run(englishCode('pivot-points')).plots[0]!.values.subarray(BARS_OF_DAY, 2 * BARS_OF_DAY)
  // The set reduces the second day's 288 values to the distinct ones. Expecting one entry also
  // proves that the pivot stays constant all day.
  expect([...new Set(pivots)]).toEqual([expect.closeTo((Math.max(...high) + Math.min(...low) + close.at(-1)!) / 3)])
})

test('the trailing stop flips, and stays on its side of the close', () => {
  const { plots, shapes } = run(englishCode('chandelier-exit'))
  const [longs, shorts] = shapes.map(({ conditions }) => barsWhere(conditions))
  expect(longs!.length).toBeGreaterThan(2)
  // The comparison is negated instead of reversed so that a NaN stop is kept by the filter and
  // fails the test too.
  expect(longs!.filter((bar) => !(plots[0]!.values[bar]! < BARS.close[bar]!))).toEqual([])
  expect(shorts!.filter((bar) => !(plots[0]!.values[bar]! > BARS.close[bar]!))).toEqual([])
})

test('texts and code follow the language', async () => {
  // This one object is taken before any language is set and read again after each switch.
  const stochastic = localizedBuiltinTemplates[1]!
  await speak('ja')
  // Spreading calls the getters, which gives a plain snapshot in the current language. Japanese
  // gets the English code, since only locales that begin with `zh` get the Chinese one.
  expect({ ...stochastic }).toMatchObject({
    title: 'ストキャスティクス',
    tags: ['Pine Script', 'オシレーター', '定番'],
    code: englishCode('stochastic'),
  })
  const leaders = localizedBuiltinTemplates.toSorted(compareStrategyTemplates).slice(0, 2)
  expect(leaders.map(({ id }) => id)).toEqual(['pine-click-anchored-vwap', 'pine-chandelier-exit'])
  await speak('zh-CN')
  expect({ ...stochastic }).toEqual(BUILTIN_TEMPLATES[1])
  await speak('zh-TW')
  // Only the code is compared here, because the texts may differ between the two Chinese locales.
  expect(stochastic.code).toBe(BUILTIN_TEMPLATES[1]!.code)
})
