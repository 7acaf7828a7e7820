/*
 * Checks the rules for account fields, passwords and stored sessions with tables of examples, one
 * test per row. The functions are called directly with plain values, so the rows share no state
 * apart from one sample user and can run in any order.
 */
import { expect, test } from 'vitest'
import { isEmailAddress, isPhoneNumber, isValidUsername, normalizeAccount } from './accountFields.ts'
import { isValidAuthStorageRecord } from './isValidAuthStorageRecord.ts'
import { validatePassword } from './validatePassword.ts'

// Length counts characters, not UTF-16 units: "a1" and five emoji make 7 characters but 12 units,
// and are still too short.
test.each([
  ['abcdefg', 'passwordMinLength'],
  ['a1😀😀😀😀😀', 'passwordMinLength'],
  ['a1'.padEnd(129, 'x'), 'passwordMaxLength'],
  ['abcd\u30001234', 'passwordWhitespace'],
  ['密码密码1234', 'passwordNeedsLetter'],
  ['abcdefgh', 'passwordNeedsDigit'],
])('the password %s is refused by %s', (password, rule) => {
  expect(validatePassword(password)).toEqual({ valid: false, message: `stateUi.auth.${rule}`, strength: 'weak' })
})

// Eleven characters of letters and digits are medium and twelve are strong, yet eight suffice when
// Chinese characters are mixed in.
test.each([
  ['abcd1234', 'medium'],
  ['abcd1234567', 'medium'],
  ['abcd12345678', 'strong'],
  ['密码密a1234', 'strong'],
  [`a1${'😀'.repeat(126)}`, 'strong'],
])('the password %s is %s', (password, strength) => {
  expect(validatePassword(password)).toEqual({ valid: true, strength })
})

const user = { id: 'u1', username: 'ada' }

// A null token passes but a null email doesn't, and unknown fields such as `role` are ignored.
test.each([
  [{ state: { user: null } }, true],
  [{ state: { token: null, isLoggedIn: true, user: { ...user, createdAt: 1, role: 7 } }, version: 'x' }, true],
  [{ state: { token: 1 } }, false],
  [{ state: { isLoggedIn: 'yes' } }, false],
  [{ state: { user: { ...user, createdAt: '2026' } } }, false],
  [{ state: { user: { ...user, email: null } } }, false],
  [{ state: { user: { id: 'u1' } } }, false],
  [{ user }, false],
  [null, false],
])('the stored session %j is trusted: %s', (record, isValid) => {
  expect(isValidAuthStorageRecord(record)).toBe(isValid)
})

test.each([
  { typed: ' +86 138-0013-8000 ', spelling: '13800138000', kind: 'phone' },
  { typed: '+81 90 1234 5678', spelling: '+819012345678', kind: 'phone' },
  { typed: 'Ada-L@Mail.Example ', spelling: 'ada-l@mail.example', kind: 'email' },
  { typed: 'Ａda_1', spelling: 'ada_1', kind: 'username' },
  { typed: '小明', spelling: '小明', kind: 'username' },
  { typed: '12345', spelling: '12345', kind: 'none' },
  { typed: 'a\u001b@mail.example', spelling: 'a\u001b@mail.example', kind: 'none' },
])('$typed is looked up as $spelling, and is of one kind at most', ({ typed, spelling, kind }) => {
  expect(normalizeAccount(typed)).toBe(spelling)
  // Comparing all three answers at once also catches an entry that two kinds accept.
  // `isValidUsername` gets the raw text, as it doesn't normalize.
  expect({ phone: isPhoneNumber(typed), email: isEmailAddress(typed), username: isValidUsername(typed) }).toEqual({
    phone: kind === 'phone',
    email: kind === 'email',
    username: kind === 'username',
  })
})
