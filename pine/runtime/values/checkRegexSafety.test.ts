/*
 * Runs `checkRegexSafety` on patterns that it must refuse for repeated choices and on others that
 * it must let through.
 */
import { expect, test } from 'vitest'
import { checkRegexSafety } from './checkRegexSafety.ts'

const REPEATED = '正则对含量词或分支的分组再次重复（灾难性回溯）'

test.each([
  { pattern: '(a|a){60}b', reason: REPEATED },
  { pattern: '((a?){6}x){2}b', reason: REPEATED },
  { pattern: '(a+){4}b', reason: REPEATED },
  { pattern: `${'a?'.repeat(40)}b`, reason: REPEATED },
  { pattern: `${'(a|a|a|a)'.repeat(6)}b`, reason: REPEATED },
  { pattern: '(a+){2}b' },
  { pattern: '(?:up|down){10}' },
  { pattern: '(\\d{4})-(\\d{2})-(\\d{2})(T\\d+?)?' },
  { pattern: 'ABT|AMD|AXP|BAC|CAT|CVX|DIS|GE|HD|IBM|INTC|JNJ|KO' },
])('$pattern', ({ pattern, reason }) => {
  // A row without a reason expects `undefined`. An input of 100 is just within the limit for two
  // variable quantifiers, as in `(a+){2}b`.
  expect(checkRegexSafety(pattern, 100)).toBe(reason)
})
