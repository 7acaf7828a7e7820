import { expect, test } from 'vitest'
import { indicatorCalculators } from '#chart/indicators/calculators/indicatorCalculators.ts'
import { seededRandom } from '#tools/testing/seededRandom.ts'
import { AVERAGES } from './averages.testing.ts'
import { DAY_MS, HOUR_MS, present, type Bars, type Formula, type Series } from './notation.testing.ts'
import { OSCILLATORS } from './oscillators.testing.ts'
import { TREND } from './trend.testing.ts'
import { VOLATILITY } from './volatility.testing.ts'
import { VOLUME } from './volume.testing.ts'

// Every formula is written twice, by different hands: fast in `calculators/`, and here word for word.
const FORMULAS: Record<string, Formula> = { ...AVERAGES, ...OSCILLATORS, ...TREND, ...VOLATILITY, ...VOLUME }
const TOLERANCE = 1e-9
/** The formulas subtract a rounded mean from a price of 100,000, so they are the less exact side there. */
const COIN_TOLERANCE = 1e-6

/** Half-hour bars, eight a day, with an opening gap at 90, a bar without volume at 130 and a halt from 200 to 229. */
function stockBars(length: number, seed: number, cents = 1010): Bars {
  const random = seededRandom(seed)
  const bars: Bars = { t: [], o: [], h: [], l: [], c: [], v: [] }
  for (let i = 0; i < length; i++) {
    const isHalted = i >= 200 && i < 230
    const upTo = (most: number) => (isHalted ? 0 : Math.round(random() * most))
    const open = cents + (i === 90 ? 80 : upTo(4) - upTo(4))
    cents = open + upTo(28) - upTo(28)
    bars.t.push(Date.UTC(2026, 0, 5, 1, 30) + Math.floor(i / 8) * DAY_MS + ((i % 8) * HOUR_MS) / 2)
    bars.o.push(open / 100)
    bars.h.push((Math.max(open, cents) + upTo(9)) / 100)
    bars.l.push((Math.min(open, cents) - upTo(9)) / 100)
    bars.c.push(cents / 100)
    bars.v.push(i === 130 ? 0 : upTo(900) ** 2)
  }
  return bars
}

const LONG = stockBars(360, 1)
const DEAR_COIN = stockBars(260, 3, 10_000_000)
const DAILY = { ...stockBars(150, 2), t: Array.from({ length: 150 }, (_, day) => day * DAY_MS) }
/** Around the warm-ups, where the rules for short series decide. */
const SHORT = [1, 2, 5, 10, 11, 15, 20, 21, 27, 39, 40, 59, 60].map((length) => stockBars(length, length))

/** Each parameter gets another value, and equal defaults different ones, so that no mix-up goes unseen. */
function otherParams(defaults: Record<string, number>): Record<string, number> {
  const vary = (value: number, k: number) =>
    Number.isInteger(value) && value > 2 ? Math.ceil(value * 0.6) + k : value * (value % 1 ? 1.2 : 2)
  return Object.fromEntries(Object.entries(defaults).map(([name, value], k) => [name, vary(value, k)]))
}

/** Parameters that choose another rule, or that `otherParams` would move out of their range. */
const OWN_PARAMS: Record<string, Record<string, number>[]> = {
  ASI: [{ limit: 3 }],
  AVWAP: [{ anchorBars: 40, stdDevBands: 1 }, { lookback: 0 }],
  RENKO_IND: [{ brickSize: 0.05 }],
  TPO: [{ sessionBars: 20, tickSize: 0.05, valueAreaPct: 60 }],
  WEIS_WAVE: [{ mode: 1, pct: 2 }],
}

function differences(type: string, bars: Bars, params: Record<string, number>, tolerance = TOLERANCE): string[] {
  const { defaults, compute } = FORMULAS[type]!
  const expected = compute(bars, { ...defaults, ...params } as never)
  const column = (x: Series) => Float64Array.from(x)
  const columns = {
    time: column(bars.t),
    open: column(bars.o),
    high: column(bars.h),
    low: column(bars.l),
    close: column(bars.c),
    volume: column(bars.v),
  }
  const { values } = indicatorCalculators.get(type)!({ length: bars.c.length, ...columns }, params)
  const where = `${bars.c.length} bars, ${JSON.stringify(params)}`
  if (Object.keys(values).join() !== Object.keys(expected).join())
    return [`${where}: series ${Object.keys(values).join()}`]

  return Object.entries(expected).flatMap(([name, series]) => {
    const actual = values[name]!
    if (actual.length !== series.length) return [`${where}: ${name} has ${actual.length} entries`]
    // A difference of large numbers is only as exact as they are, so near zero the series' own size is the measure.
    const floor = 1e-3 * Math.max(1, ...present(series).map(Math.abs))
    const agrees = (value: number, i: number) =>
      Number.isNaN(value)
        ? Number.isNaN(actual[i])
        : Math.abs(actual[i]! - value) <= tolerance * Math.max(Math.abs(value), floor)
    const i = series.findIndex((value, i) => !agrees(value, i))
    return i < 0 ? [] : [`${where}: ${name}[${i}] is ${actual[i]}, not ${series[i]}`]
  })
}

test('every calculator has its reference formula', () => {
  expect(Object.keys(FORMULAS).sort()).toEqual([...indicatorCalculators.keys()].sort())
})

test.each(Object.keys(FORMULAS))('%s agrees with its formula in every entry', (type) => {
  const varied = type === 'TPO' ? [] : [otherParams(FORMULAS[type]!.defaults)]
  const atDefaults = [LONG, DAILY, ...SHORT].flatMap((bars) => differences(type, bars, {}))
  const otherwise = [...varied, ...(OWN_PARAMS[type] ?? [])].flatMap((params) => differences(type, LONG, params))
  const onCoin = differences(type, DEAR_COIN, {}, COIN_TOLERANCE)
  expect([...atDefaults, ...otherwise, ...onCoin]).toEqual([])
})
