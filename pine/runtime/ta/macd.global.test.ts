/*
 * Divides the third value of ta.macd by the gap between its first two, expecting exactly 1.
 */
import { expect, test } from 'vitest'
import { runScript } from '#pine/samples/runScript.testing.ts'

test('the histogram of ta.macd is the plain difference of its lines', () => {
  const { plots } = runScript('[fast, signal, bars] = ta.macd(close, 1, 2, 2)\nplot(bars / (fast - signal))')
  expect(plots[0]!.values.at(-1)).toBe(1)
})
