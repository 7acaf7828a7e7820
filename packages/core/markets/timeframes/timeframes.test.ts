/*
 * Pins the timeframe rules as tables of input and expected result: length, label and base, stored
 * spelling, menu input, favourites and the offer of each market. The cases run the real modules
 * together without mocks, so a change to the shared configuration can fail several tables at once.
 */
import { expect, test } from 'vitest'
import { baseTimeframeOf } from './baseTimeframeOf.ts'
import { MARKET_SUPPORTED_TIMEFRAMES } from './marketCapability.ts'
import { normalizeTimeframe } from './normalizeTimeframe.ts'
import { getLabel, getMinutes, getSeconds } from './timeframeAdapter.ts'
import { filterTimeframeFavorites, insertTimeframeByDuration, parseCustomTimeframe } from './timeframeMenuModel.ts'

// `custom_90` and `5` have a label but no known length, so they count as a day of 1440 minutes.
// `custom_2H` rests on `15m` although `1h` would also divide it, and 7 minutes fit neither 15 nor
// 5, which leaves `1m`. `constructor` and `__proto__` would hit inherited members if the lookups
// used plain objects.
test.each([
  // identifier, minutes, seconds, label, base
  ['1m', 1, 60, '1分', '1m'],
  ['1M', 43_200, 2_592_000, '月线', '1d'],
  ['60m', 60, 3600, '1小时', '1h'],
  ['1s', 0, 1, '1秒', '1s'],
  ['intraday', 0, 0, '分时', 'intraday'],
  ['custom_2H', 120, 7200, '2小时', '15m'],
  ['custom_90m', 90, 5400, '90分', '15m'],
  ['custom_7m', 7, 420, '7分', '1m'],
  ['custom_3D', 4320, 259_200, '3日', '1d'],
  ['custom_90', 1440, 86_400, '1.5小时', '1d'],
  ['custom_2880', 1440, 86_400, '2日', '1d'],
  ['custom_0', 1440, 86_400, 'custom_0', '1d'],
  ['5', 1440, 86_400, '5分', '1d'],
  ['constructor', 1440, 86_400, 'constructor', '1d'],
  ['__proto__', 1440, 86_400, '__proto__', '1d'],
])('%s lasts %i minutes', (id, ...facts) => {
  expect([getMinutes(id), getSeconds(id), getLabel(id), baseTimeframeOf(id)]).toEqual(facts)
})

// A small `h` is raised to `H`, but `custom_5m` must stay, since `M` would make it months.
// `custom_07h` passes through unchanged because a count with a leading zero is not recognised.
test.each([
  [undefined, '1d'],
  ['  ', '1d'],
  [' 1W ', '1w'],
  ['1M', '1mo'],
  ['custom_4h', 'custom_4H'],
  ['custom_5m', 'custom_5m'],
  ['custom_15M', 'custom_15M'],
  ['custom_07h', 'custom_07h'],
  ['constructor', 'constructor'],
])('%j is stored as %s', (given, id) => {
  expect(normalizeTimeframe(given)).toBe(id)
})

// `1,000` with the unknown unit `s` reports `too-large`, which fixes the order of the checks:
// count before unit.
test.each([
  ['0', 'm', '', 'invalid-int'],
  ['abc', 'm', '', 'invalid-int'],
  ['1,000', 's', '', 'too-large'],
  ['5', 'constructor', '', 'invalid-unit'],
  ['６０', 'm', '1h', 'builtin-exists'],
  ['3', 'M', '1q', 'builtin-exists'],
  ['45', 'm', 'custom_45m', 'exists'],
  ['12', 'M', 'custom_12M', undefined],
])('creating %s %s gives %j, %s', (count, unit, id, error) => {
  // The label `x` only has to be non-empty, or the cases that expect an identifier would end as
  // `invalid-unit`.
  const candidate = parseCustomTimeframe(count, unit, 'x', [{ id: 'custom_45m' }])
  expect([candidate.id, candidate.error]).toEqual([id, error])
})

test('a new timeframe is labelled with the unit word of the menu', () => {
  expect(parseCustomTimeframe(' 90x', 'm', '分', [])).toEqual({
    id: 'custom_90m',
    label: '90分',
    minutes: 90,
    customTimeframe: '90m',
  })
})

test('favourites stay ordered by duration and lose what the menu does not offer', () => {
  // `60m` and `1h` last equally long but are different texts, so both stay and the inserted one
  // goes behind.
  expect(insertTimeframeByDuration(['60m', '1m', '1h', '1d'], '60m')).toEqual(['1m', '1h', '60m', '1d'])
  expect(insertTimeframeByDuration(['1m', '1d'], '1w')).toEqual(['1m', '1d', '1w'])
  const stored = ['60m', 'custom_7m', 'custom_9m', '1d', '1w']
  // `60m` is dropped because the menu offers only canonical identifiers, `custom_7m` because it is
  // not among the customs, and `1w` by the limit of 2.
  expect(filterTimeframeFavorites(stored, [{ id: 'custom_9m' }], 2)).toEqual(['custom_9m', '1d'])
})

// The joined text also fixes the order of the markets in the map. JP, IN and TW are absent because
// their lists are expected to be empty in this edition.
test.each([
  ['intraday', 'SH SZ BJ SSE SZSE HK'],
  ['6h', 'FUTURES'],
  ['1h', 'SH SZ BJ SSE SZSE HK US KR FX FUTURES'],
  ['1d', 'SH SZ BJ SSE SZSE HK CSI US KR FX FUTURES'],
])('the mainland edition offers %s in %s', (id, markets) => {
  // The lists spell `1h` as `60m` and `1d` as `1D`, so comparing without normalizing would find
  // neither.
  const offering = [...MARKET_SUPPORTED_TIMEFRAMES].filter(([, list]) => list.map(normalizeTimeframe).includes(id))
  expect(offering.map(([market]) => market).join(' ')).toBe(markets)
})
