/*
 * Checks the texts of prices, changes, volumes, amounts and money-flow rows as the mainland
 * edition writes them. Most cases are tables of input and expected text. The interface language is
 * state shared by the tests, so those whose result depends on it wait for `speak` before they
 * format; prices, changes and percentages need no language.
 */
import { expect, test } from 'vitest'
import { speak } from '#app/i18n/speak.testing.ts'
import {
  formatCompactWithUnit,
  formatTurnoverText,
  formatWanAmount,
  formatWanShares,
  formatYiAmount,
} from './amounts.ts'
import { formatChangeText, formatInstrumentPrice } from './formatInstrumentPrice.ts'
import { formatVolume, formatVolumeByAsset } from './formatVolumeByAsset.ts'
import { normalizeMoneyFlowRows } from './normalizeMoneyFlowRows.ts'
import { formatPercent2, formatPercentLabel } from './percent.ts'

// The decimals depend on the instrument and on the size of the price: 3.9 has three for 510300,
// and tiny prices get more, so that their digits show. The -1e-17 case stands for arithmetic
// noise, which must not leave a minus before 0.00.
test.each([
  [1688, 'SH', '600519', '1688.00'],
  [3.9, 'SH', '510300', '3.900'],
  [121.5, 'SZ', '123001.SZ', '121.500'],
  [385.2, 'HK', '00700', '385.200'],
  [19_000.5, 'HK', 'HSI.HK', '19000.50'],
  [71_000, 'KR', '005930.KR', '71000'],
  [3512.4, 'FUTURES', 'RB9999.SHF', '3512'],
  [108.125, 'FUTURES', 'T9999.CFX', '108.125'],
  [150, 'US', 'CVX', '150.00'],
  [0.4321, 'US', 'ABCD', '0.4321'],
  [1.0852, 'FX', 'EUR/USD', '1.08520'],
  [151.2, 'FX', 'USDJPY', '151.200'],
  [2400, 'FX', 'XAU/USD', '2400.00'],
  [-37.63, 'FX', 'WTI/USD', '-37.63'],
  [67_000.5, 'FX', 'binance:BTCUSDT', '67000.50'],
  [0.00002, 'FX', 'SHIB/USDT', '0.00002000'],
  [0.000_000_812_34, 'FX', 'BTT/USDT', '0.0000008123'],
  [0.00002134, undefined, undefined, '0.00002134'],
  [0, 'FX', 'BTC/USDT', '0.00'],
  [-1e-17, 'SH', '600519', '0.00'],
  [NaN, 'SH', '600519', '--'],
])('the price %d of %s %s reads %s', (price, market, code, text) => {
  expect(formatInstrumentPrice(price, market, code)).toBe(text)
})

test('changes carry a sign unless they round to nothing', () => {
  // The arrow keeps the index of `map` out of `decimals`. For -0.0000012, `decimalsToTell` starts
  // at 9 decimals, where the digits are 1200, and drops two zeros to reach 7.
  expect([1.2, -0.0000012, 0, null].map((amount) => formatChangeText(amount))).toEqual([
    '+1.20',
    '-0.0000012',
    '0.00',
    '--',
  ])
  expect([1.25, -0.001, -3].map((percent) => formatPercentLabel(percent, 2))).toEqual(['+1.25%', '0.00%', '-3.00%'])
  // `formatPercent2` takes one parameter, so it can be handed to `map` as it is.
  expect([5.5, -0.126, undefined].map(formatPercent2)).toEqual(['5.50%', '-0.13%', '--'])
})

// The second column may hold a market, an asset type or nothing. 12,345,600 shares are 123,456
// lots, hence 12.35万手 and 123.46K lots. The same code 000001 is divided into lots in SZ but not in
// SH.
test.each([
  [123_400, 'SH', '600519', '1234手', '1234 lots'],
  [12_345_600, 'stock', '600519.SH', '12.35万手', '123.46K lots'],
  [100, 'SZ', '000001', '1手', '1 lot'],
  [5000, 'SH', '000001', '5000手', '5000 lots'],
  [5000, 'index', 'SPX', '5000手', '5000 lots'],
  [9999.6, '', 'RB2410.SHF', '10000手', '10000 lots'],
  [5000, 'SH', '113050', '5000', '5000'],
  [5000, 'KR', '399720', '5000股', '5000 shares'],
  [52_000_000, 'US', 'AAPL', '5200.00万股', '52.00M shares'],
  [0.0042, 'FX', 'BTC/USDT', '0.0042', '0.0042'],
  [NaN, 'US', 'AAPL', '--', '--'],
])('the volume %d of %s %s reads %s', async (volume, market, code, chinese, english) => {
  await speak('en')
  expect(formatVolumeByAsset(volume, market, code)).toBe(english)
  await speak('zh-CN')
  expect(formatVolumeByAsset(volume, market, code)).toBe(chinese)
})

// Amounts in 万 turn to 亿 at 10,000 and drop to one decimal at 10,000,000. A value that would round
// up to a full next unit is written in that unit: 99,999,999 reads 1.00亿, and -999,999 reads
// -1.00M.
test.each([
  ['zh-CN', formatWanAmount, 9999, '9999.00万'],
  ['zh-CN', formatWanAmount, -25_000, '-2.50亿'],
  ['zh-CN', formatWanAmount, 10_000_000, '1000.0亿'],
  ['en', formatWanAmount, 25_000, '250.00M'],
  ['zh-TW', formatWanShares, 10_000, '1.00億股'],
  ['en', formatWanShares, 1.5, '15.00K shares'],
  ['en', formatWanShares, Infinity, '--'],
  ['zh-CN', formatCompactWithUnit, 9999.5, '9999.50'],
  ['ko', formatCompactWithUnit, 10_000, '1.00만'],
  ['zh-CN', formatTurnoverText, 99_999_999, '1.00亿'],
  ['en', formatTurnoverText, -999_999, '-1.00M'],
  ['ja', formatTurnoverText, 1.5e12, '1.50兆'],
] as const)('%s writes %o of %d as %s', async (locale, format, value, text) => {
  await speak(locale)
  expect(format(value)).toBe(text)
})

// The text '12.3' is no number and becomes null, as does a figure that the row lacks. Fields
// outside the flow figures, such as `note`, pass through.
test('money-flow rows are dated, ordered and numeric', () => {
  const rows = [
    { tradeDate: '20240103', buySmVol: '12.3', note: 'kept' },
    { tradeDate: '' },
    { tradeDate: '20240102', netMfAmount: -5 },
  ]
  expect(normalizeMoneyFlowRows(rows)).toMatchObject([
    { tradeDate: '20240102', netMfAmount: -5, sellElgAmount: null },
    { tradeDate: '20240103', buySmVol: null, note: 'kept' },
  ])
})

// The same 123,456 is tried under several types: a stock's shares make 1234.56 lots, rounded to
// 1235, while a bond gets no unit.
test.each([
  [123_456, 'SH', 'stock', '1235手'],
  [12_345_600, 'SZ', 'etf', '12.35万手'],
  [123_456, 'SH', 'index', '12.35万手'],
  [123_456, 'SH', 'bond', '12.35万'],
  [123_456, 'FUTURES', undefined, '123,456手'],
  [9500, 'US', 'stock', '9500股'],
  [123_456, 'FX', 'crypto', '12.35万'],
  [NaN, 'SH', 'stock', '--'],
])('the volume %d of a %s %s reads %s', async (volume, market, type, text) => {
  await speak('zh-CN')
  expect(formatVolume(volume, market, type)).toBe(text)
})

test('the mainland edition writes amounts in Chinese units in every language', () => {
  // The edition outranks the locale here, so English gets no T. Both calls name their locale and
  // therefore need no `speak`.
  expect(formatYiAmount(-12_345, 'en')).toBe('-1.23万亿')
  expect(formatYiAmount(12_345.678, 'ja', { cnPlainYi: true })).toBe('12,345.68亿')
})
