/*
 * Checks the helpers behind the "@" menu on plain values: where a query begins, which mentions
 * outlast an edit, how equal names are told apart, and how instruments are ranked and resolved.
 * Two small factories build the data, with the name doubling as the id and the code as the name
 * unless a case needs them to differ. The cases call the helpers directly and share no changing
 * state, so their order does not matter.
 */
import { expect, test } from 'vitest'
import type { Mention } from '#packages/core/agent/TurnRequest.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { resolveTypedInstrument, scoreInstrumentMatch, searchInstruments } from './instrumentSearch.ts'
import {
  disambiguateMentionNames,
  findMentionQuery,
  findMentionRanges,
  insertMention,
  mentionsAfterChange,
} from './mentionRanges.ts'

const mention = (name: string, id = name): Mention => ({ kind: 'instrument', id, name })
const stock = (code: string, market: StockInfo['market'], name = code): StockInfo => ({
  code,
  market,
  name,
  type: 'stock',
})

test.each([
  { text: 'and @Ap', caret: 7, found: { start: 4, query: 'Ap' } },
  { text: '@', caret: 1, found: { start: 0, query: '' } },
  { text: 'me@home', caret: 7, found: undefined },
  { text: '@Apple is', caret: 9, found: undefined },
  { text: '比较@茅', caret: 4, found: { start: 2, query: '茅' } },
  { text: '＠トヨ', caret: 3, found: { start: 0, query: 'トヨ' } },
])('the caret in "$text" is at $found', ({ text, caret, found }) => {
  expect(findMentionQuery(text, caret)).toEqual(found)
})

test.each([
  { name: 'typing before it', to: 'So, is @Apple up?', left: true },
  { name: 'typing after it', to: 'Is @Apple up today?', left: true },
  { name: 'a letter less', to: 'Is @Appe up?', left: false },
  { name: 'a letter right after it', to: 'Is @Apples up?', left: false },
  { name: 'an address', to: 'Is me@Apple up?', left: false },
])('$name leaves the mention: $left', ({ to, left }) => {
  expect(mentionsAfterChange('Is @Apple up?', to, [mention('Apple')])).toHaveLength(left ? 1 : 0)
})

test('a name inside another one is not taken for it', () => {
  // The shorter name is given first on purpose. The longer one still claims 0 to 13, which leaves
  // the "@" at 17 for "Bank".
  const mentions = [mention('Bank'), mention('Bank of Jing')]
  expect(findMentionRanges('@Bank of Jing or @Bank', mentions).map(({ start }) => start)).toEqual([0, 17])
  const { text, caret } = insertMention('Is @ba up?', { start: 3, query: 'ba' }, mentions[0]!)
  expect({ text, caret }).toEqual({ text: 'Is @Bank up?', caret: 9 })
})

test('options of one name get different ones within the limit', () => {
  // The addition takes 6 characters and its separator 3, which leaves 31 of 40 for the name. The
  // second option then still equals the first, so it is cut to 36 and gets its position, 2.
  const name = 'N'.repeat(40)
  const options = disambiguateMentionNames([
    { key: 'a', mention: mention(name, 'a'), detail: 'AAA.US' },
    { key: 'b', mention: mention(name, 'b'), detail: 'AAA.US' },
    { key: 'c', mention: mention('Other') },
  ])
  const names = options.map((option) => option.mention.name)
  expect(names).toEqual([`${'N'.repeat(31)} · AAA.US`, `${`${'N'.repeat(31)} · AAA.US`.slice(0, 36)} 2`, 'Other'])
})

test('an option of the same name as a mention in the question gets another one', () => {
  const option = { key: 'a', mention: mention('Bank', 'a'), detail: 'BNK.US' }
  // A mention with the option's own id is the same object and needs no other name.
  const named = (id: string) => disambiguateMentionNames([option], [mention('Bank', id)])[0]!.mention.name
  expect({ same: named('a'), other: named('b') }).toEqual({ same: 'Bank', other: 'Bank · BNK.US' })
})

test('what begins a code comes before what begins a name', () => {
  expect(scoreInstrumentMatch({ code: '600519', name: '519 Fund' }, '519')).toEqual({ match: true, score: 80 })
  expect(scoreInstrumentMatch({ code: '600519', name: '岚川酒业' }, '嵐川').match).toBe(true)
  expect(scoreInstrumentMatch({ code: '600519', name: '嵐川酒業' }, '酒业').match).toBe(true)
  // "A" and "AB" both begin with the text and score 100, so the shorter goes first. "XA" has it
  // inside the code and gets 80.
  const found = searchInstruments([stock('AB', 'US'), stock('XA', 'US', 'A Name'), stock('A', 'US')], 'a')
  expect(found.map(({ code }) => code)).toEqual(['A', 'AB', 'XA'])
})

// Without a market the first candidate, the one in SH, is taken. An unmatched market gives null,
// since two candidates leave no single one to fall back on.
test.each([
  { typed: '000001.SZ', market: 'SZ', exact: true },
  { typed: '000001.sh', market: 'SH', exact: true },
  { typed: '000001', market: 'SH', exact: true },
  { typed: '000001.HK', market: undefined, exact: undefined },
])('"$typed" means the one in $market', ({ typed, market, exact }) => {
  const found = resolveTypedInstrument(typed, [stock('000001', 'SH', 'Index'), stock('000001', 'SZ', 'Bank')])
  expect({ market: found?.stock.market, exact: found?.exact }).toEqual({ market, exact })
})
