/*
 * Checks one custom binding from both sides: the policy finds no issue with F3, and the sanitizer
 * returns the entry unchanged.
 */
import { expect, test } from 'vitest'
import { sanitizeCustomShortcuts } from './bindings.ts'
import { shortcutBindingIssue } from './shortcutPolicy.ts'

test('the key of an index that this edition has no action for can be given away, and stays given', () => {
  const custom = { OPEN_WATCHLIST_F6: 'F3' }
  expect({
    isFree: shortcutBindingIssue('OPEN_WATCHLIST_F6', 'F3', {}) === undefined,
    atNextStart: sanitizeCustomShortcuts(custom),
  }).toEqual({ isFree: true, atNextStart: custom })
})
