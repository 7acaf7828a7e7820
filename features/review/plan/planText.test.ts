/*
 * Tests the plan's text and its merge into a note. The merge cases use short stand-alone strings,
 * while the text is built from a small plan with English speech set first, since the expected
 * lines are in English.
 */
import { expect, test } from 'vitest'
import { speak } from '#app/i18n/speak.testing.ts'
import { t } from '#app/i18n/i18n.ts'
import { buildPlanText, mergePlanTextBlock } from './planText.ts'
import type { ReviewPlan } from './ReviewPlan.ts'

// The last text is replaced only where it fills whole lines. In the third case "old 2" goes on
// with ", edited", so nothing matches and the new plan is added below after an empty line.
test.each([
  { name: 'an empty note holds the plan alone', note: ' ', last: 'old', merged: 'new' },
  {
    name: 'the last plan gives way, and what was written around it stays',
    note: 'a\nold 1\nold 2\nb',
    last: 'old 1\nold 2',
    merged: 'a\nnew\nb',
  },
  {
    name: 'an edited plan stays',
    note: 'old 1\nold 2, edited',
    last: 'old 1\nold 2',
    merged: 'old 1\nold 2, edited\n\nnew',
  },
  { name: 'the first plan comes below', note: 'a', last: '', merged: 'a\n\nnew' },
])('$name', ({ note, last, merged }) => {
  expect(mergePlanTextBlock(note, 'new', last)).toBe(merged)
})

test('the text of a plan says what is to be done, and leaves out what is empty', async () => {
  await speak('en')
  const target = { name: 'Share', symbol: '600519.SH', source: 'News', promoted: false, onDragon: true }
  // Banks has no count and is expected as its bare name, where Metals gets "×2". The empty facts
  // and news, and the blank memo, must leave no line behind.
  const plan: ReviewPlan = {
    marketFacts: [],
    mainline: [
      { id: 'a', name: 'Metals', count: 2 },
      { id: 'b', name: 'Banks' },
    ],
    observationTargets: [{ ...target, newsHitCount: 1, stance: 'core', priceLevel: '1740', condition: 'holds' }],
    plannedNews: [],
    holdingActions: [{ name: 'Bank', symbol: 'B', decision: 'Hold' }],
  }
  expect(buildPlanText('2026-03-03', plan, { memo: ' ', conclusion: 'Fewer' }, t).split('\n')).toEqual([
    'Battle plan of 2026-03-03',
    'Stocks: Share (news: 1) (Dragon-Tiger list) [Core · Price 1740 · holds]',
    'Sectors: Metals×2, Banks',
    'Holdings: Bank Hold',
    'Conclusion: Fewer',
  ])
  // The first three lines are the title, stocks and sectors, tested above. News comes before
  // holdings, and now the empty conclusion is the one left out.
  const words = { memo: 'Wait', conclusion: '' }
  expect(
    buildPlanText('2026-03-03', { ...plan, plannedNews: ['A', 'B'] }, words, t)
      .split('\n')
      .slice(3),
  ).toEqual(['News: A; B', 'Holdings: Bank Hold', 'Memo: Wait'])
})
