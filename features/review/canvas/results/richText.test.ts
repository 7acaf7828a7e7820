/*
 * Checks how rich text is parsed, spaced and turned into table cells, through the exported
 * functions of `richText.ts`. The locale is set first wherever spacing is at stake, since the
 * blanks around figures depend on it.
 */
import { expect, test } from 'vitest'
import { speak } from '#app/i18n/speak.testing.ts'
import type { ReviewFact } from '#packages/core/canvas/ReviewCanvas.ts'
import { parseRichText, richTextCell, richTextPlain } from './richText.ts'

/**
 * A bare fact has no source, so a cell treats it as plain words unless `more` gives one.
 */
function fact(text: string, more: Partial<ReviewFact> = {}): ReviewFact {
  return { text, value: null, source: null, tone: null, ...more }
}

// In the last case the blank before "5只" is added, but none after it, because the fact already
// ends in its unit.
test.each([
  { name: 'facts between words', text: 'Up {0} since {1}', facts: ['3%', 'May'], shown: 'Up 3% since May' },
  { name: 'doubled braces and unknown facts', text: '{{0}} {7} {x}', facts: ['3%'], shown: '{0} {7} {x}' },
  { name: 'a unit that stands twice', text: 'over {0} days', facts: ['5 days'], shown: 'over 5 days' },
  { name: 'missing blanks', text: '换手率{0}的股票', facts: ['3%'], shown: '换手率 3% 的股票' },
  { name: 'a unit that touches', text: '共{0}，', facts: ['5只'], shown: '共 5只，' },
])('$name', async ({ text, facts, shown }) => {
  // Japanese would leave the blanks around "3%" out.
  await speak('zh-CN')
  expect(richTextPlain({ text, facts: facts.map((one) => fact(one)) })).toBe(shown)
})

test('a text without facts is one segment, and an empty one none', () => {
  expect(parseRichText({ text: 'Calm', facts: [] })).toEqual([{ kind: 'text', text: 'Calm' }])
  expect(parseRichText({ text: '', facts: [] })).toEqual([])
})

test('a cell that is one sourced fact sorts by its value and names its source', async () => {
  await speak('en')
  const price = fact('86.24', { value: 86.24, source: 'Daily bars', tone: 'up' })
  const volume = fact('2.3', { value: 2.3, source: 'Volume' })
  expect(richTextCell({ text: '{0}', facts: [price] })).toEqual({
    text: '86.24',
    sortValue: 86.24,
    tone: 'up',
    provenance: 'Daily bars',
  })
  // With two facts the cell sorts by its text, loses the tone, and labels each source with its
  // figure.
  expect(richTextCell({ text: '{0} / {1}', facts: [price, volume] })).toEqual({
    text: '86.24 / 2.3',
    sortValue: '86.24 / 2.3',
    provenance: '86.24: Daily bars · 2.3: Volume',
  })
})
