/*
 * Checks which character a key press adds to the search, on keyboards of several languages. Each
 * case is asked twice, before a search has begun and during one, because signs and shifted letters
 * count only in the second.
 */
import { expect, test } from 'vitest'
import { searchCharacterOf } from './searchCharacterOf.ts'

// The physical key stands in for a Korean or Russian letter, but "é" on Digit2 does not become a
// 2.
test.each([
  { keyboard: 'American', key: 'e', begins: 'e', continues: 'e' },
  { keyboard: 'American', key: 'F', shiftKey: true, begins: undefined, continues: 'f' },
  { keyboard: 'American', key: '/', begins: undefined, continues: '/' },
  { keyboard: 'American', key: ':', shiftKey: true, begins: undefined, continues: ':' },
  { keyboard: 'German', key: '/', shiftKey: true, code: 'Digit7', begins: undefined, continues: '/' },
  { keyboard: 'French', key: '6', shiftKey: true, code: 'Digit6', begins: '6', continues: '6' },
  { keyboard: 'French', key: 'é', code: 'Digit2', begins: undefined, continues: undefined },
  { keyboard: 'Korean', key: 'ㅁ', code: 'KeyA', begins: 'a', continues: 'a' },
  { keyboard: 'Russian', key: 'ф', code: 'KeyA', begins: 'a', continues: 'a' },
  { keyboard: 'American', key: 'Backspace', begins: undefined, continues: undefined },
])('on $keyboard keyboards $key begins a search with $begins', ({ keyboard, begins, continues, ...event }) => {
  // What is left of the case after the rest pattern serves as the event, so an omitted `shiftKey`
  // counts as not pressed.
  const added = { begins: searchCharacterOf(event, false), continues: searchCharacterOf(event, true) }
  expect(added, keyboard).toEqual({ begins, continues })
})
