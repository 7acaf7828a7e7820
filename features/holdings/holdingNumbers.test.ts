/*
 * Pins down how typed text becomes a number and how numbers become text, including input that must
 * be refused.
 */
import { expect, test } from 'vitest'
import { formatHoldingNumber, formatSignedAmount, parseHoldingNumber, toFieldText } from './holdingNumbers.ts'

test.each([
  ['12,000', 12000],
  ['12，000.50', 12000.5],
  [' 1 250.5 ', 1250.5],
  ['−3', -3],
  ['１２。５', 12.5],
  ['.5', 0.5],
  ['1,5', null],
  ['12a', null],
  ['1e3', null],
  ['-', null],
  ['', null],
])('"%s" is read as %s', (text, value) => {
  expect(parseHoldingNumber(text)).toBe(value)
})

test('money is rounded half up, grouped, and has no sign when it rounds to zero', () => {
  // As a binary number 1.005 lies just below the half, so 1.01 shows that the rounding goes by the
  // decimal digits.
  expect({
    half: formatHoldingNumber(1.005),
    grouped: formatHoldingNumber(-1234567.891),
    gain: formatSignedAmount(0.125),
    nothing: formatSignedAmount(-0.004),
    tiny: toFieldText(0.00000001),
  }).toEqual({ half: '1.01', grouped: '−1,234,567.89', gain: '+0.13', nothing: '0.00', tiny: '0.00000001' })
})
