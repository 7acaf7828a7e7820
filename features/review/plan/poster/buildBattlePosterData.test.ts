/*
 * Tests the limits and choices of the poster's data with one overfull plan and one empty plan. The
 * first goes beyond the limits for stocks, sector names and quote, so each cut shows in the
 * result.
 */
import { expect, test } from 'vitest'
import { speak } from '#app/i18n/speak.testing.ts'
import { t } from '#app/i18n/i18n.ts'
import type { ReviewPlan, ReviewPlanTarget } from '#features/review/plan/ReviewPlan.ts'
import { buildBattlePosterData } from './buildBattlePosterData.ts'

const EMPTY: ReviewPlan = { marketFacts: [], mainline: [], observationTargets: [], plannedNews: [], holdingActions: [] }
/**
 * An empty trade date makes the poster fall back on the review date, as the second test expects.
 */
const DAY = { reviewDate: '2024-05-10', reviewMarket: 'CN', marketTradeDate: '', memo: '' } as const

test('the poster shows ten stocks, each with the strongest reason for it', async () => {
  await speak('en')
  const target = (more: Partial<ReviewPlanTarget> = {}): ReviewPlanTarget => {
    return { name: 'Share', symbol: 'S', source: 'News', newsHitCount: 0, promoted: true, onDragon: false, ...more }
  }
  const votes = { resonanceLong: 2, resonanceShort: 1 }
  // Each entry lacks the reason that won in the entry before it, so together they walk down the
  // order of the tags.
  const targets = [
    { limitUp: true as const, onDragon: true },
    { onDragon: true, ...votes },
    votes,
    { moneyflowWan: 100 },
  ]
  // From the fifth stock on there is no entry. The undefined value falls back to an empty object,
  // leaving only the promoted flag and so "Now held".
  const observationTargets = Array.from({ length: 12 }, (_, index) => target(targets[index]))
  const stocks = ['a', 'b', 'c', 'd', 'e', 'f']
  const plan: ReviewPlan = {
    ...EMPTY,
    observationTargets,
    mainline: [{ id: 'm', name: 'Metals', count: 6, stocks }],
    marketFacts: [
      { kind: 'sentiment', label: 'Sentiment 67', tone: 'up', mood: { score: 66.6, label: 'Bullish' } },
      { kind: 'limit', label: '3 limit-up', tone: 'up' },
    ],
  }
  const poster = buildBattlePosterData(plan, { ...DAY, marketTradeDate: '2024-05-09', memo: 'x'.repeat(100) }, t)
  // The score 66.6 is rounded to 67, six stocks become four names and "2 more", and the 100
  // letters of the memo are cut to 60 and an ellipsis. The sentiment isn't repeated among the
  // facts.
  expect(poster).toMatchObject({
    dateLabel: '2024.05.09',
    weekdayLabel: 'Thu · Mainland China',
    market: { score: 67, label: 'Bullish', tone: 'up' },
    facts: [{ label: '3 limit-up', tone: 'up' }],
    sectors: [{ name: 'Metals', meta: '6 chosen · a, b, c, d, 2 more' }],
    watchMetaLabel: '10 in the plan',
    quote: `${'x'.repeat(60)}…`,
  })
  // Twelve stocks went in, and the label above counts those left after the cut.
  expect(poster.targets).toHaveLength(10)
  expect(poster.targets.slice(0, 5).map(({ tag }) => tag)).toEqual([
    'Limit up',
    'Dragon-Tiger list',
    '2 long, 1 short',
    'Main force +1.00M',
    'Now held',
  ])
})

test('an empty plan makes a poster without a mood', () => {
  const poster = buildBattlePosterData(EMPTY, DAY, t)
  expect({ market: poster.market, dateLabel: poster.dateLabel, targets: poster.targets }).toEqual({
    market: undefined,
    dateLabel: '2024.05.10',
    targets: [],
  })
})
