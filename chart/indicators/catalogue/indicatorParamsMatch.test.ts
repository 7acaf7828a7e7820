/*
 * Runs the comparison of parameters through a table of requests, instances and expected answers.
 * The text "12" must not match although it prints like the default 12, and 8.2 matches 8 because
 * both sides are normalized first.
 */
import { expect, test } from 'vitest'
import { indicatorParamsMatch } from './indicatorParamsMatch.ts'

test.each([
  ['defaults that are spelt out', 'MACD', { fast: 12, unknown: 'x' }, {}, true],
  ['values that are brought to the same step', 'MACD', { fast: 8.2 }, { fast: 8 }, true],
  ['a changed instance', 'MACD', {}, { fast: 8 }, false],
  ['one other item in a list', 'MA', { periods: [5, 10] }, { periods: [5, 20] }, false],
  ['a value that is no number', 'MACD', { fast: '12' }, {}, false],
  ['an unknown type', 'NONE', {}, {}, false],
])('%s', (_, type, requested, instance, matches) => {
  expect(indicatorParamsMatch(type, requested, instance)).toBe(matches)
})
