/*
 * Pins down, in several languages, when the words around a quote forbid what it asks for.
 */
import { expect, test } from 'vitest'
import { isForbiddenIn } from './segments.ts'

// "MACD" in the second row has no verb of its own, so the ban is found in the part before it, with
// "add".
test.each([
  ["Please don't add MACD, just tell me what it says", 'add MACD', true],
  ["Don't add RSI, MACD or KDJ", 'MACD', true],
  ['Do not, under any circumstances, delete my alerts', 'delete my alerts', true],
  ['MACDを追加しないで、説明して', 'MACDを追加', true],
  ['MACD 추가하지 마세요', 'MACD 추가', true],
  ['先别加MACD，说说它的意思', '加MACD', true],
  ["I don't like RSI, add MACD", 'add MACD', false],
  ['Add MACD, not RSI', 'Add MACD', false],
  ["Don't forget to add MACD", 'add MACD', false],
  ['加MACD，不要RSI', '加MACD', false],
  ['週足に変えて。でも線は消さないで', '週足に変えて。', false],
  ['不要KDJ，要MACD', '要MACD', false],
  ["I don't want to delete my alerts, just pause them", 'just pause them', false],
])('"%s" forbids "%s": %s', (text, quote, isForbidden) => {
  // A quote that isn't in its text also gives false, so a mistyped one would let a row expecting
  // false pass.
  expect(isForbiddenIn(text, quote)).toBe(isForbidden)
})
