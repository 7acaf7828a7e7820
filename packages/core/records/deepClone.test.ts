/*
 * Holds the platform's clone and the fallback to the same behaviour, then checks what the fallback
 * alone promises for class instances and property descriptors.
 */
import { expect, test } from 'vitest'
import { deepClone, deepCloneFallback } from './deepClone.ts'

test.each([deepClone, deepCloneFallback])(
  '%o shares nothing with its source and keeps cycles and shared parts',
  (clone) => {
    const list = [new Date(5)]
    // The same array is a property, a map key and a set member, and the source contains itself.
    const source = { list, byList: new Map([[list, new Set([list])]]), column: Float64Array.of(1, NaN), self: {} }
    source.self = source
    const copy = clone(source)
    expect(copy).toEqual(source)
    expect(copy.self).toBe(copy)
    expect(copy.byList.get(copy.list)?.has(copy.list)).toBe(true)
    expect(copy.list[0]).not.toBe(list[0])
    expect(copy.column.buffer).not.toBe(source.column.buffer)
  },
)

test('the fallback keeps classes, hidden properties and getters, and calls none', () => {
  class Note {}
  const tag = Symbol('tag')
  // Properties defined this way are not enumerable, so a spread would miss them.
  const source = Object.defineProperties(new Note(), {
    [tag]: { value: [1] },
    live: { get: () => expect.unreachable() },
  })
  const copy = deepCloneFallback(source)
  expect(copy).toBeInstanceOf(Note)
  expect(Object.getOwnPropertyDescriptors(copy)).toEqual(Object.getOwnPropertyDescriptors(source))
  expect(Reflect.get(copy, tag)).not.toBe(Reflect.get(source, tag))
})
