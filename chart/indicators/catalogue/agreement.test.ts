/*
 * Holds the calculators and the indicator catalogue to each other, so that neither can change
 * alone. All tests run the calculators on the same random walk and compare defaults, parameter
 * keys, series counts, series order and the list of outputs that are not prices.
 */
import { expect, test } from 'vitest'
import { indicatorCalculators } from '#chart/indicators/calculators/indicatorCalculators.ts'
import { randomWalk } from '#chart/indicators/engine/randomWalk.testing.ts'
import type { IndicatorParams } from '#packages/core/indicators/IndicatorConfig.ts'
import { AVAILABLE_INDICATORS, INDICATOR_OUTPUT_LINE_NAMES } from '#packages/core/indicators/indicatorMeta.ts'

const bars = randomWalk(700)

/** Parameters that only the renderers read. */
const DRAWING_PARAMS: Record<string, string[]> = {
  WAVETREND: ['obLevel', 'osLevel'],
  MKTBREADTH: ['mode'],
  WEIS_WAVE: ['showVolumeLabel', 'showEffortLabel'],
}

/** How many series a type has beyond its named lines, for its renderer's use. */
const UNNAMED_SERIES: Record<string, number> = {
  ICHIMOKU: 1,
  QQE_MOD: 7,
  POCKETVOL: 2,
  VOL: 1,
  PSY: 1,
  ZSCORE: 1,
  NINE_TURN: 2,
  WEIS_WAVE: 3,
  EFFORT_RESULT: 3,
}

function calculate(type: string, params: IndicatorParams) {
  return indicatorCalculators.get(type)!(bars, params)
}

test.each(AVAILABLE_INDICATORS)('$type: the calculator has the defaults and the keys of the catalogue', (entry) => {
  const { type, defaultParams, paramsMeta } = entry
  const read = new Set<string | symbol>()
  // Records each key the calculator reads. The run on the next line fills the set, so it has to
  // come before the check for unread keys.
  const watched = new Proxy(defaultParams, {
    get(target, key) {
      read.add(key)
      return Reflect.get(target, key)
    },
  })
  // Empty parameters make the calculator fall back on its own defaults, which must give the same
  // values as the catalogue's.
  expect(calculate(type, watched)).toEqual({ type, values: calculate(type, {}).values })
  expect(paramsMeta.map(({ key }) => key).filter((key) => !read.has(key))).toEqual(DRAWING_PARAMS[type] ?? [])
})

test.each(
  [...indicatorCalculators.keys()].filter((type) => INDICATOR_OUTPUT_LINE_NAMES.has(type) || type in UNNAMED_SERIES),
)('%s: there is a series for every line name', (type) => {
  const names = INDICATOR_OUTPUT_LINE_NAMES.get(type) ?? []
  // POCKETVOL, for example, returns three series and has two unnamed, which leaves room for
  // exactly one line name.
  expect(Object.keys(calculate(type, {}).values)).toHaveLength(names.length + (UNNAMED_SERIES[type] ?? 0))
})

test('lines named as upper, lower or a pivot level are those series', () => {
  const seriesByLineName = new Map([
    ['上轨', /^(upper|hband)$/],
    ['下轨', /^(lower|lband)$/],
    ...['R1', 'R2', 'R3', 'S1', 'S2', 'S3'].map((level) => [level, new RegExp(`^${level}$`, 'i')] as const),
  ])
  for (const [type, names] of INDICATOR_OUTPUT_LINE_NAMES) {
    // Names and series are matched by position, so reordering the keys in a calculator's result
    // can break this.
    names.forEach((name, line) => {
      const expected = seriesByLineName.get(name)
      if (expected) expect(Object.keys(calculate(type, {}).values)[line], type).toMatch(expected)
    })
  }
})

test.each(AVAILABLE_INDICATORS.filter(({ category }) => category === 'overlay'))(
  '$type: the series that would flatten the candles are declared as no prices',
  ({ type, nonPriceOutputKeys = [] }) => {
    const lowestPrice = Math.min(...bars.low)
    const series = Object.entries(calculate(type, {}).values)
    // One value below half the lowest low is enough. Holes are NaN and compare as false, so they
    // don't count.
    const farBelow = series.filter(([, values]) => values.some((value) => value < lowestPrice / 2))
    // The declared keys must follow the order of the calculator's series.
    expect(farBelow.map(([name]) => name)).toEqual(nonPriceOutputKeys)
  },
)
