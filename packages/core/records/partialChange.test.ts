/*
 * Checks the round trip of a change: `changeBetween` or `changeOfNames` makes it from one pair of
 * hands, and `withChange` applies it to a state that may have moved on meanwhile. The expected
 * results hold both sides' edits, with the order of list items as part of them. The plan decides
 * how deep a change goes, so most cases share one and the case about joined lines brings its own.
 */
import { expect, test } from 'vitest'
import { changeBetween, changeOfNames, namesOfChange, withChange, type ChangePlan } from './partialChange.ts'

/**
 * Notes and the fields of a trade change one by one, while other fields are replaced at once. New
 * trades go to the front.
 */
const PLAN: ChangePlan = {
  each: 'whole',
  except: { notes: { each: 'whole' }, trades: { items: { each: 'whole' }, newest: 'first' } },
}

test('a change leaves alone what others have changed meanwhile', () => {
  const before = {
    name: 'a',
    gone: 1,
    notes: { x: 'x' },
    trades: [{ id: '1', price: 1, fees: 1 }, { id: '2' }, { id: '3' }],
  }
  const mine = {
    name: 'a',
    notes: { x: 'x', y: 'mine' },
    trades: [{ id: '4' }, { id: '1', price: 5, fees: 1 }, { id: '3' }],
  }
  const theirs = {
    name: 'b',
    gone: 1,
    notes: { z: 'theirs' },
    trades: [{ id: '5' }, { id: '1', price: 1, fees: 7 }, { id: '2' }],
  }
  // The trip through JSON drops the undefined `value` of a removed part and leaves `{}`.
  // `withChange` still reads that as a removal, so `gone` and trade 2 disappear.
  const change = JSON.parse(JSON.stringify(changeBetween(before, mine, PLAN)))
  expect(withChange(theirs, change, PLAN)).toEqual({
    name: 'b',
    notes: { z: 'theirs', y: 'mine' },
    trades: [{ id: '4' }, { id: '5' }, { id: '1', price: 5, fees: 7 }],
  })
})

test('equal content is no change, and a change of an item that others have removed brings back no part of it', () => {
  const before = { trades: [{ id: '1', price: 1 }, { id: '2' }] }
  expect(changeBetween(before, structuredClone(before), PLAN)).toBeUndefined()
  const after = { trades: [{ id: '1', price: 2 }, { id: '2' }, { id: '3' }] }
  const change = changeBetween(before, after, PLAN)!
  // The change of trade 1 holds only its price. Applied to nothing it gives an item without an id,
  // which is dropped, whereas the new trade 3 carries its id.
  expect(withChange({ trades: [] }, change, PLAN)).toEqual({ trades: [{ id: '3' }] })
  expect(withChange(undefined, changeBetween(undefined, after, PLAN)!, PLAN)).toEqual(after)
  const empty = { trades: [], notes: {} }
  expect(withChange(undefined, changeBetween(undefined, empty, PLAN)!, PLAN)).toEqual(empty)
})

test('a text that two have written is joined by its lines', () => {
  const plan: ChangePlan = { each: 'lines' }
  const change = changeBetween({ plan: 'a' }, { plan: 'a\nmine' }, plan)!
  expect(withChange({ plan: 'a\ntheirs' }, change, plan)).toEqual({ plan: 'a\ntheirs\nmine' })
  const removal = changeBetween({ plan: 'a' }, { plan: null }, plan)!
  // Only "a" was there when the text was emptied, so the line added since survives. Without such a
  // line the result is null again, not an empty text.
  expect(withChange({ plan: 'a\ntheirs' }, removal, plan)).toEqual({ plan: 'theirs' })
  expect(withChange({ plan: 'a' }, removal, plan)).toEqual({ plan: null })
})

test('a change can be told by the names of its parts', () => {
  const before = { name: 'a', old: 1, trades: [{ id: '1' }, { id: 'x/2' }], notes: { x: 'x', y: 'y' } }
  const after = { name: 'b', trades: [{ id: '1' }, { id: '__proto__' }], notes: { x: 'mine' } }
  const names = namesOfChange(changeBetween(before, after, PLAN))
  // Names of fields in the later version come first, then those of removed ones. Only the first
  // slash separates, so the id "x/2" stays whole.
  expect(names).toEqual(['name', 'trades/__proto__', 'trades/x/2', 'notes/x', 'notes/y', 'old'])
  expect(withChange({ ...before, notes: { y: 'y', z: 'theirs' } }, changeOfNames(names, after), PLAN)).toEqual({
    name: 'b',
    notes: { x: 'mine', z: 'theirs' },
    trades: [{ id: '__proto__' }, { id: '1' }],
  })
})
