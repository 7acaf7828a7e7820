/*
 * Pins how numbers are written for the screen, with `formatAnswerNumber` for the text and
 * `formatAnswerCell` for the tone, across units, signs, decimals and missing values.
 */
import { expect, test } from 'vitest'
import type { Locale } from '#app/i18n/locale.ts'
import type { AnswerFormat } from '#packages/core/agent/blocks/answerData.ts'
import { formatAnswerCell, formatAnswerNumber } from './answerNumbers.ts'

// Several rows sit on an edge. 999,999 is first divided by 1,000 and would read 1000.00K, so it
// moves on to 1.00M. −0.001 rounds to 0.00 and loses its sign, and NaN reads like null.
test.each<[value: number | null, format: AnswerFormat, language: Locale, text: string]>([
  [12_345, { style: 'amount' }, 'zh-CN', '1.23万'],
  [12_345, { style: 'amount' }, 'en', '12.35K'],
  [50_000_000, { style: 'plain', scale: 'yi' }, 'zh-TW', '0.50億'],
  [50_000_000, { style: 'plain', scale: 'yi' }, 'en', '50.00M'],
  [999_999, { style: 'volume' }, 'en', '1.00M'],
  [12_345, { style: 'volume', scale: 'raw' }, 'en', '12345'],
  [5, { style: 'percent', signed: true }, 'en', '+5.00%'],
  [-0.001, { style: 'percent', signed: true }, 'en', '0.00%'],
  [0.0000213, { style: 'price' }, 'en', '0.0000213'],
  [1.08423, { style: 'price' }, 'en', '1.08423'],
  [1739.2633333333, { style: 'price' }, 'en', '1739.26'],
  [-31.809999999, { style: 'price', digits: 1 }, 'en', '−31.8'],
  [3214, { style: 'count' }, 'en', '3,214'],
  [null, { style: 'price' }, 'en', '—'],
  [NaN, { style: 'price' }, 'en', '—'],
])('%s as %o in %s reads %s', (value, format, language, text) => {
  expect(formatAnswerNumber(value, format, language)).toBe(text)
})

// The tone follows the written text: 0.001 is above zero but reads 0.00%, so it is flat.
test('what reads as zero has no direction', () => {
  const tones = [0.001, 0, -2].map((value) => formatAnswerCell(value, { style: 'percent', tone: 'sign' }, 'en').tone)
  expect(tones).toEqual(['flat', 'flat', 'down'])
})
