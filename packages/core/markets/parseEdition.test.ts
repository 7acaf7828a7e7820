/*
 * Pins down which edition settings are accepted, which fall back to cn and which throw.
 */
import { expect, test } from 'vitest'
import { parseEdition } from './parseEdition.ts'

test.each([
  [undefined, 'cn'],
  [null, 'cn'],
  ['  ', 'cn'],
  [' global ', 'global'],
])('the setting %j means %s', (setting, edition) => {
  expect(parseEdition(setting)).toBe(edition)
})

// Case matters, and the message quotes the untrimmed input.
test.each(['Global', ' intl', 1])('the setting %j is refused, as it was written', (setting) => {
  expect(() => parseEdition(setting)).toThrow(`KESTRUNE_EDITION 只能是 cn / global，收到：${JSON.stringify(setting)}`)
})
