/*
 * Runs typed searches through `toSearchText` and then `holdsSearchText`, as a match needs both.
 * "rsi" fails because it would start inside "four" and cross a blank.
 */
import { expect, test } from 'vitest'
import { holdsSearchText, toSearchText } from './toSearchText.ts'

test.each([
  { typed: 'rsi', text: 'Four simple averages', isFound: false },
  { typed: 'simple av', text: 'Four simple averages', isFound: true },
  { typed: '沪深300', text: '跟踪沪深 300 的基金', isFound: true },
  { typed: 'ＭＡＣＤ(12', text: 'The MACD (12, 26)', isFound: true },
  { typed: "l'c'j'y", text: 'lcjy', isFound: true },
])('"$typed" is found in "$text": $isFound', ({ typed, text, isFound }) => {
  expect(holdsSearchText(text, toSearchText(typed))).toBe(isFound)
})
