/*
 * Flattens two small catalogues under the prefix `ui` and compares them, expecting at most one
 * fault for each key.
 */
import { expect, test } from 'vitest'
import { compareLanguages, flattenTexts } from './compareLanguages.js'

test.each([
  { name: 'word order is free', en: { a: '{x} of {y}' }, ja: { a: '{y}の{x}' }, faults: [] },
  { name: 'a singular is optional', en: { a: '{count} bars', a_one: 'One bar' }, ja: { a: '{count}本' }, faults: [] },
  { name: 'a missing key is named', en: { a: { b: 'B' } }, ja: {}, faults: ['ui.a.b missing in ja'] },
  { name: 'an empty text is missing', en: { a: '' }, ja: { a: 'あ' }, faults: ['ui.a missing in en'] },
  {
    name: 'a lost placeholder is named',
    en: { a: '{x}' },
    ja: { a: 'x' },
    faults: ['ui.a placeholders differ: en {x}, ja none'],
  },
  {
    name: 'a singular keeps the other placeholders',
    en: { a: '{count} of {x}', a_one: 'One' },
    ja: { a: '{x}の{count}' },
    faults: ['ui.a placeholders of the singular differ in en'],
  },
])('$name', ({ en, ja, faults }) => {
  // `{ a: { b: 'B' } }` becomes the key `ui.a.b`. `a_one` is compared under `ui.a`: without
  // `{count}` the plural keeps `{x}` while "One" has nothing, hence the fault in the last case.
  const found = compareLanguages({ en: new Map(flattenTexts(en, 'ui')), ja: new Map(flattenTexts(ja, 'ui')) })
  expect(found.map(({ key, fault }) => `${key} ${fault}`)).toEqual(faults)
})
