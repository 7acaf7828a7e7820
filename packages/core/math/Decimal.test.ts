/*
 * Compares the float shortcuts with real decimals on random pairs; the fixed seed makes a failure
 * repeatable.
 */
import { expect, test } from 'vitest'
import { seededRandom } from '#tools/testing/seededRandom.ts'
import { Decimal, decimalProduct, decimalSum } from './Decimal.ts'

test('the shortcuts give what decimals give, for numbers of any length', () => {
  const random = seededRandom(7)
  const digits = (most: number) => Math.floor(random() * most)
  // One to 17 significant digits at sizes from tiny to billions, so both the shortcut and the
  // fallback to decimals are reached.
  const number = () => Number(((random() - 0.5) * 10 ** (digits(20) - 8)).toPrecision(1 + digits(17)))
  const pairs = Array.from({ length: 20_000 }, () => [number(), number()] as const)
  const wrong = pairs.filter(
    ([a, b]) =>
      decimalSum(a, b) !== Decimal.add(a, b).toNumber() || decimalProduct(a, b) !== Decimal.mul(a, b).toNumber(),
  )
  expect(wrong).toEqual([])
})
