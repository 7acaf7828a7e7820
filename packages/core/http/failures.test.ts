/*
 * Pins how a failed request is described: the defaults of the error, the message drawn from a
 * response's body, and the delay read from a "Retry-After" header.
 */
import { expect, test } from 'vitest'
import { HttpError, parseHttpErrorBody, parseRetryAfterMsValue } from './HttpError.ts'

test('only an absent option takes its default', () => {
  expect(new HttpError('failed', { status: null })).toMatchObject({
    name: 'HttpError',
    status: 500,
    code: 'HTTP_ERROR',
  })
  // Zero and the empty string are values of their own; defaults applied with `||` instead of `??`
  // would turn them into 500 and "HTTP_ERROR".
  expect(new HttpError('offline', { status: 0, code: '' })).toMatchObject({ status: 0, code: '' })
})

test.each([
  [{ error: { message: ' busy ' }, message: 'other' }, 'busy'],
  [{ error: { message: '' }, message: 'busy' }, 'busy'],
  [{ error: 'busy' }, 'busy'],
  [{ error: { code: 'BUSY' } }, ''],
  [['busy'], ''],
])('the body %j is kept and says %j', (body, message) => {
  expect(parseHttpErrorBody(JSON.stringify(body))).toEqual({ message, body })
})

test.each([
  { name: 'blanks', text: ' \n', message: '' },
  { name: 'a JSON value without fields', text: ' null', message: 'null' },
  { name: 'the longest whole text', text: 'x'.repeat(300), message: 'x'.repeat(300) },
  { name: 'a longer text', text: 'x'.repeat(301), message: `${'x'.repeat(300)}…` },
])('$name gives a message and no body', ({ text, message }) => {
  // The strict comparison also fails on a `body` key that is present but undefined, which
  // `toEqual` would let through.
  expect(parseHttpErrorBody(text)).toStrictEqual({ message })
})

test.each([
  [' 5 ', 5000],
  ['1.5', 1500],
  ['120', 30_000],
  ['-2099', 0],
  ['soon', 0],
  [null, 0],
  ['Thu, 01 Jan 2026 00:00:10 GMT', 10_000],
  ['Wed, 31 Dec 2025 00:00:00 GMT', 0],
])('Retry-After %j waits %i ms', (header, delayMs) => {
  // The fixed clock makes the dates exact: ten seconds after it gives 10000, and a day before it
  // is raised to 0.
  expect(parseRetryAfterMsValue(header, Date.UTC(2026, 0, 1))).toBe(delayMs)
})
