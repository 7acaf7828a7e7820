/*
 * Pins the unit steps of `formatYiAmount` outside the mainland edition: T, B, M or a bare figure
 * in English.
 */
import { expect, test } from 'vitest'
import { formatYiAmount } from './amounts.ts'

test.each([
  [12_345, 'en', '1.23T'],
  [-25, 'en', '-2.5B'],
  [0.5, 'en', '50M'],
  [0.001, 'en', '100,000'],
  [-12_345, 'ko', '-1.23조'],
  [-0.001, 'ja', '0億'],
] as const)('%d 亿 in %s reads %s', (value, locale, text) => {
  expect(formatYiAmount(value, locale)).toBe(text)
})
