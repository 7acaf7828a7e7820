/*
 * Takes values and texts through writing, quoting and reading to show that they come back equal,
 * and that what can't be copied throws a TypeError.
 */
import { runInNewContext } from 'node:vm'
import { expect, test } from 'vitest'
import { quoteForCall, readMessage, writeMessage } from './messageText.ts'

test('values arrive as they were sent', () => {
  const sent = [undefined, NaN, Infinity, { low: -Infinity, text: '\u0000NaN', list: [null, true, '', '\u0000'] }, 0]
  expect(readMessage(writeMessage(sent))).toEqual(sent)
})

test('a quoted text survives the command and the script around it', () => {
  const text = writeMessage(["it's", 'a "quote"', String.raw`\' \n`, 'line\n\u2028end', '汀谷', undefined])
  const command = `{"expression":"'${quoteForCall(text)}'"}`
  const { expression } = JSON.parse(command) as { expression: string }
  expect(runInNewContext(expression)).toBe(text)
})

/**
 * `isPlain` gives up on it below a depth of 50, and `JSON.stringify` then throws the TypeError
 * itself.
 */
const cycle: { self?: unknown } = {}
cycle.self = cycle

test.each([
  ['a function', { run: () => 1 }],
  ['a date', [new Date(0)]],
  ['a map', new Map()],
  ['a big integer', 1n],
  ['a cycle', cycle],
])('%s is refused, not sent as something else', (_name, value) => {
  expect(() => writeMessage(value)).toThrow(TypeError)
})
