/*
 * Compares strictly, so a rejected field must be absent and not merely undefined: active '3' is
 * text and vanishes, while connectedForMs 0 is a number and stays.
 */
import { expect, test } from 'vitest'
import { parseConnectionLimitInfo } from './parseConnectionLimitInfo.ts'

test.each([
  [
    { error: 'full', active: '3', limit: 2, connections: [{ client: '  ' }, 7] },
    { code: 'full', limit: 2 },
  ],
  [
    { limit: Infinity, connections: [{ client: ' web ', connectedForMs: 0, secret: 'x' }] },
    { connections: [{ client: ' web ', connectedForMs: 0 }] },
  ],
  [[], undefined],
  ['full', undefined],
])('the refusal %j reads as %j', (payload, detail) => {
  expect(parseConnectionLimitInfo(payload)).toStrictEqual(detail)
})
