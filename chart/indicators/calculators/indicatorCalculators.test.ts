/*
 * Runs each calculator in the table against its entry in SERIES_LAYOUTS, which lists its series in
 * order with their warm-ups. Each type is tried on a long walk, on series cut near its warm-ups,
 * on odd markets and with bad parameter values. faultsOf does the shared checking and returns
 * messages, so an empty list means a sound result. keysReadBy finds out which parameters to spoil
 * by watching a calculator read them.
 */
import { describe, expect, test } from 'vitest'
import type { CalculatorParams } from '#chart/indicators/math/params.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import { MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { barsOf, calculate, walkingCandles } from './bars.testing.ts'
import { indicatorCalculators } from './indicatorCalculators.ts'
import { SERIES_LAYOUTS } from './seriesLayouts.testing.ts'

const CANDLES = walkingCandles(700)
const BARS = barsOf(CANDLES)
const SOME = CANDLES.slice(0, 320)
const SHORT_BARS = barsOf(walkingCandles(120, { spacingMs: 5 * MINUTE_MS }))

/**
 * The first three pass bare numbers in place of candles. 10.1 has no exact binary form, so running
 * sums over a flat market can leave a rounding residue where zero is expected.
 */
const ODD_MARKETS = [
  barsOf(SOME.map(() => 10.1)),
  barsOf(SOME.map(() => 0)),
  barsOf(SOME.map(({ close }) => close)),
  barsOf(SOME.map((candle) => ({ ...candle, volume: 0 }))),
  barsOf(walkingCandles(320, { price: 0 })),
  barsOf(walkingCandles(320, { price: -40 })),
  barsOf(walkingCandles(320, { price: 1e-8, tick: 1e-12 })),
  barsOf(walkingCandles(320, { price: 1e7 })),
]
const HOSTILE_VALUES = ['12', NaN, Infinity, null, [], 0, -3, 2.5, 1e9, 1e308, 1e-320]

const WITHOUT_SERIES_FOR_NO_BARS =
  `EMA LINEARREG MACROSS STOCH FISHER TSI RVI QQE NORMDIST SMIERGODIC PRICECHANNEL STARC
  CHANDELIER STDERRBANDS WEEKHIGHLOW MAC CHANDEKROLL KLINGER WAVETREND VORTEX KST BULLBEAR`.split(/\s+/)
/**
 * Later bars can alter values these have already given. With its default of 5 bars to the right,
 * DIVERGENCE on 320 bars marks nothing after index 314, while 700 bars can add marks at 315 to
 * 319.
 */
const REVISING_THE_PAST = ['ICHIMOKU', 'NADARAYA', 'AVWAP', 'ZIGZAG', 'FRACTAL', 'DIVERGENCE', 'WEIS_WAVE']

test('the table holds every type', () => {
  expect([...indicatorCalculators.keys()].toSorted()).toEqual(Object.keys(SERIES_LAYOUTS).toSorted())
})

describe.each(Object.entries(SERIES_LAYOUTS))('%s', (type, layout) => {
  const series = layout.split(' ').map((entry) => ({ name: entry.split(':')[0]!, warmUp: Number(entry.split(':')[1]) }))
  // A negative warm-up exempts a series from the unbroken check; only its name and place are then
  // compared.
  const lines = series.filter(({ warmUp }) => warmUp >= 0)

  test('has its series in order, each unbroken from its warm-up on', () => {
    const values = calculate(type, BARS)
    expect(Object.keys(values)).toEqual(series.map(({ name }) => name))
    for (const { name, warmUp } of lines) {
      const first = values[name]!.findIndex(Number.isFinite)
      // For a warm-up of 13 the first finite value must be at 13 and the last NaN at 12, so a
      // later gap fails too. The name is there to identify the series in a failure.
      expect([name, first, values[name]!.findLastIndex(Number.isNaN) + 1]).toEqual([name, warmUp, warmUp])
    }
  })

  test('stays sound on short series and in odd markets', () => {
    // A length equal to the warm-up is the longest without a value, and one more bar gives the
    // first.
    const lengths = new Set([0, 1, 2, ...lines.flatMap(({ warmUp }) => [warmUp, warmUp + 1])])
    for (const length of lengths) expect(faultsOf(type, barsOf(CANDLES.slice(0, length)))).toEqual([])
    for (const bars of ODD_MARKETS) expect(faultsOf(type, bars)).toEqual([])
    // With no bars a type returns either no series at all or empty columns, as PPO does; the list
    // fixes which.
    expect(Object.keys(calculate(type, barsOf([]))).length === 0).toBe(WITHOUT_SERIES_FOR_NO_BARS.includes(type))
  })

  test('stays sound whatever a parameter holds', () => {
    for (const key of keysReadBy(type)) {
      const faults = HOSTILE_VALUES.flatMap((value) => faultsOf(type, SHORT_BARS, { [key]: value }))
      expect(faults, key).toEqual([])
    }
  })

  test.skipIf(REVISING_THE_PAST.includes(type))('does not change its past when bars arrive', () => {
    // SOME is the first 320 of the same candles, so both runs must agree there, NaN included.
    const later = Object.entries(calculate(type, BARS)).map(([name, values]) => [name, values.slice(0, SOME.length)])
    expect(Object.entries(calculate(type, barsOf(SOME)))).toEqual(later)
  })
})

function faultsOf(type: string, bars: BarColumns, params: CalculatorParams = {}): string[] {
  const before = structuredClone(bars)
  const result = indicatorCalculators.get(type)!(bars, params)
  const faults = result.type === type ? [] : [`type ${result.type}`]
  // Starts with the bars' own buffers and then gains each series' buffer, so memory shared with
  // the input or between two series is a fault.
  const buffers = new Set<ArrayBufferLike>()
  for (const key of ['time', 'open', 'high', 'low', 'close', 'volume'] as const) {
    buffers.add(bars[key].buffer)
    if (bars[key].some((value, i) => value !== before[key][i])) faults.push(`changed the bars' ${key}`)
  }
  // The cloud runs ahead of the bars: 320 bars displaced by 26 need 346 entries. No bars means no
  // cloud either.
  const cloudLength = bars.length && bars.length + (result.values.displacement?.[0] ?? 0)
  const lengths: Record<string, number> = { displacement: 1, senkouA: cloudLength, senkouB: cloudLength }
  for (const [name, column] of Object.entries(result.values)) {
    if (column.length !== (lengths[name] ?? bars.length)) faults.push(`${name} has ${column.length} entries`)
    if (column.includes(Infinity) || column.includes(-Infinity)) faults.push(`${name} is infinite`)
    if (buffers.has(column.buffer)) faults.push(`${name} shares its memory`)
    buffers.add(column.buffer)
  }
  return faults
}

function keysReadBy(type: string): Set<string> {
  const keys = new Set<string>()
  // Every read yields undefined, so these are the keys read when no parameter is set.
  calculate(type, SHORT_BARS, new Proxy({}, { get: (_, key) => void keys.add(String(key)) }))
  return keys
}
