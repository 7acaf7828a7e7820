/*
 * Checks how indicator parameters are brought onto the limits and steps of the catalogue. The
 * table tries the rules one by one on frozen input, so a write to the caller's object would throw.
 * The last test sends the catalogue's presets through the same function and lists the values that
 * come out different.
 */
import { expect, test } from 'vitest'
import type { IndicatorParams } from '#packages/core/indicators/IndicatorConfig.ts'
import { AVAILABLE_INDICATORS } from '#packages/core/indicators/indicatorMeta.ts'
import { normalizeIndicatorParams } from './normalizeIndicatorParams.ts'

// Each row holds a name, a type, the given parameters and the expected ones. In the first, the
// second 5 is dropped as a duplicate, 20.4 snaps to 20, NaN is filtered out and 10000 is clamped
// to 9999.
test.each<[string, string, object, object]>([
  [
    'periods are snapped, limited and kept once',
    'MA',
    { periods: [5, 5, 20.4, NaN, 10000] },
    { periods: [5, 20, 9999] },
  ],
  ['one period becomes a list', 'EMA', { periods: 7 }, { periods: [7] }],
  ['periods as text take the default', 'MA', { periods: '7' }, { periods: [5, 10, 20, 60] }],
  ['a list without a usable period stays', 'MA', { periods: [NaN] }, { periods: [NaN] }],
  ['fractions keep their decimals', 'SAR', { step: 0.0234, max: 7 }, { step: 0.023, max: 1 }],
  ['a half rounds upward below zero', 'WAVETREND', { osLevel: -60.5 }, { osLevel: -60 }],
  ['a half rounds upward though the division falls short', 'BOLL', { stdDev: 1.65 }, { stdDev: 1.7 }],
  ['the grid starts at the minimum', 'NADARAYA', { multiplier: 2.26 }, { multiplier: 2.5 }],
  [
    'what is no number takes the default',
    'MACD',
    { fast: '8', slow: NaN, signal: null },
    { fast: 12, slow: 26, signal: 9 },
  ],
  ['absent and undeclared keys are left alone', 'QQE', { smoothing: -3 }, { smoothing: -3 }],
  ['a type without an entry is left alone', 'DEMA', { period: 1e9 }, { period: 1e9 }],
])('%s', (_name, type, given, expected) => {
  // `toEqual` treats NaN as equal to NaN, which the row with `[NaN]` needs.
  expect(normalizeIndicatorParams(type, Object.freeze(given) as IndicatorParams)).toEqual(expected)
})

test('defaults and presets are computed as the settings show them, with one known exception', () => {
  // Values are compared as text, because a normalised list of periods is a new array even when its
  // content is the same.
  const changed = AVAILABLE_INDICATORS.flatMap(({ type, presets = [] }) =>
    presets.flatMap(({ params }) =>
      Object.entries(normalizeIndicatorParams(type, params))
        .filter(([key, value]) => String(value) !== String(params[key]))
        .map(([key, value]) => `${type} ${key} ${String(params[key])} as ${String(value)}`),
    ),
  )
  expect(changed).toEqual(['QQE_MOD qqeFactorP 4.236 as 4.2'])
})
