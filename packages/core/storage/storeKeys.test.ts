/*
 * Checks that listed store keys pass bare or behind one non-empty scope, and others fail.
 */
import { expect, test } from 'vitest'
import { isAllowedKey } from './storeKeys.ts'

// Only the first colon splits, so "user-1:other:currentSymbol" leaves "other:currentSymbol", which
// isn't listed.
test.each([
  ['currentSymbol', true],
  ['user-1:currentSymbol', true],
  ['analysis-panel:cache-v2', true],
  ['user-1:analysis-panel:cache-v2', true],
  ['user-1:other:currentSymbol', false],
  [':currentSymbol', false],
  ['CurrentSymbol', false],
  ['operations_auth_session', false],
  ['user-1:closeToTray', false],
])('the host accepts "%s": %s', (key, allowed) => {
  expect(isAllowedKey(key)).toBe(allowed)
})
