/*
 * Builds a live plan from a small day of work and checks that each figure lands on the right
 * stock. Two watched stocks, one holding and four news events are set up so that a mix-up of days,
 * keys or limits would change the result.
 */
import { expect, test } from 'vitest'
import { t } from '#app/i18n/i18n.ts'
import { speak } from '#app/i18n/speak.testing.ts'
import { NO_CONVERGE_FACTS, type Votes } from '#features/review/data/convergeFacts.ts'
import { entry, holdingOf } from '#packages/core/review/ledger/ledger.testing.ts'
import type { HoldingReview } from '#packages/core/review/records/ReviewDay.ts'
import { EMPTY_REVIEW_WORKFLOW } from '#packages/core/review/records/ReviewWorkflow.ts'
import { normalizeWatchItems } from '#packages/core/review/records/watchItems.ts'
import { useReviewWorkspaceStore } from '#state/review/useReviewWorkspaceStore.ts'
import { buildReviewPlan } from './buildReviewPlan.ts'

const [YESTERDAY, TODAY] = ['2026-03-02', '2026-03-03']

test("the plan holds the day's own decisions, and each stock has its own figures", async () => {
  await speak('en')
  // The first stock's own label must give way to the translated limit-up title, and the second's
  // "Metals" to the fact that it was carried over.
  const watched = [
    { symbol: '600519.SH', sourceId: 'limit-ups', sourceLabel: '涨停股' },
    { symbol: '600526.SH', sourceLabel: 'Metals', carriedFromDate: YESTERDAY },
  ].map((item) => ({ name: item.symbol, market: 'SH', source: 'manual', ...item }))
  const held = holdingOf([entry('buy 100 @10 2026-01-05')], { quantity: 100 })
  // The holding has a decision on both days. Just today's "reduce" may reach the plan.
  const decided = (decision: HoldingReview['decision']) => [{ holdingId: held.id, decision } as HoldingReview]
  const review = {
    ...useReviewWorkspaceStore.getInitialState(),
    reviewDate: TODAY,
    holdings: [held],
    holdingReviewsByDate: { [YESTERDAY]: decided('add'), [TODAY]: decided('reduce') },
    workflowByDate: {
      [TODAY]: {
        ...EMPTY_REVIEW_WORKFLOW,
        watchItems: normalizeWatchItems(watched),
        newsActions: { n1: 'planned', n2: 'ignored' } as const,
      },
    },
  }
  // The votes are stored under the bare 600526 and the quote under 600526.SH, so both ways of
  // looking up a stock are used.
  const votes = { longVotes: 3, shortVotes: 1, neutralVotes: 2 } as Votes
  const plan = buildReviewPlan(review, {
    isPast: false,
    t,
    nameOf: ({ name }) => name,
    marketFacts: [],
    news: ['n1', 'n2', 'n3', 'n4'].map((id) => ({ id, title: id, stockKeys: id === 'n1' ? [] : ['600526'] })),
    quotes: { '600526.SH': { price: 8, changePercent: -2 } } as never,
    facts: { ...NO_CONVERGE_FACTS, resonance: new Map([['600526', votes]]) },
    metricsOf: () => undefined,
    boardNameOf: () => undefined,
  })
  // n1 is planned although it names no stock. The others aren't planned, and n2 is even ignored.
  expect(plan).toMatchObject({
    plannedNews: ['n1'],
    holdingActions: [{ symbol: '600519.SH', decision: 'Reduce' }],
  })
  // Hits are counted whatever was done with the news: n2, n3 and n4 name the second stock, so the
  // count is 3, while the titles stop after two.
  expect(plan.observationTargets).toEqual([
    expect.objectContaining({ symbol: '600519.SH', source: 'Limit-up stocks', newsHitCount: 0 }),
    expect.objectContaining({
      symbol: '600526.SH',
      source: 'Watched in the last review',
      newsHitCount: 3,
      newsHits: [
        { id: 'n2', title: 'n2' },
        { id: 'n3', title: 'n3' },
      ],
      resonanceLong: 3,
      resonanceShort: 1,
      resonanceNeutral: 2,
      lastPrice: 8,
      lastPct: -2,
    }),
  ])
})
