import type { Translate } from '#app/i18n/i18n.ts'
import { isMarketChecked } from '#features/review/market/marketChecks.ts'
import type { Holding } from '#packages/core/review/ledger/Holding.ts'
import type { HoldingReview } from '#packages/core/review/records/ReviewDay.ts'
import type { ReviewWorkflow } from '#packages/core/review/records/ReviewWorkflow.ts'
import { activeWatchItems, isOnlyCarriedOver, type WatchSource } from '#packages/core/review/records/watchItems.ts'
import { countsInReview, type ReviewMarket } from '#packages/core/review/reviewMarkets.ts'

export interface StepCompletion {
  done: boolean
  /** What the step asks for. */
  criteria: string
  /** What was done. Empty when nothing was. */
  evidence: string
}

const EVIDENCE_KEYS: Record<string, string> = {
  market: 'marketChecked',
  sector: 'sectorWatch',
  dragon: 'dragonWatch',
  news: 'newsHandled',
  stock: 'stockConverged',
}

/** What the day's work says about each step, by the step's id. */
export function reviewCompletionEvidence(
  workflow: ReviewWorkflow,
  t: Translate,
  market: ReviewMarket,
): Record<string, StepCompletion> {
  // What came over from an earlier day is no work of this one, until somebody touches it.
  const watchItems = workflow.watchItems.filter((item) => !isOnlyCarriedOver(item))
  const counts: Record<string, number> = {
    ...contributionsOf({ watchItems }),
    market: Number(isMarketChecked(market, workflow.marketChecks)),
    news: Object.values(workflow.newsActions).filter((action) => action !== 'pending').length,
  }
  return Object.fromEntries(
    Object.entries(EVIDENCE_KEYS).map(([step, evidenceKey]) => {
      const count = counts[step]!
      const evidence = count > 0 ? t(`reviewDomain.completion.evidence.${evidenceKey}`, { count }) : ''
      return [step, { done: count > 0, criteria: t(`reviewDomain.completion.stepHint.${step}`), evidence }]
    }),
  )
}

/** How many stocks each step gives to the plan. */
export function contributionsOf({ watchItems }: Pick<ReviewWorkflow, 'watchItems'>): Record<string, number> {
  const items = activeWatchItems(watchItems)
  const countFrom = (source: WatchSource) => items.filter((item) => item.source === source).length
  return {
    sector: countFrom('sector'),
    dragon: countFrom('dragon'),
    news: countFrom('news'),
    stock: items.filter(({ stage }) => stage === 'kept').length,
  }
}

/** The open holdings that the market under review counts. */
export function reviewHoldingsOf(holdings: readonly Holding[], market: ReviewMarket): Holding[] {
  return holdings.filter(
    ({ deletedAt, status, quantity, market: own }) =>
      !deletedAt && status === 'active' && quantity > 0 && countsInReview(market, own),
  )
}

/** Holdings are reviewed by a decision on each, or by a note on the day. Without any, nothing has been reviewed. */
export function holdingsReviewDone(
  note: string,
  holdings: readonly Holding[],
  reviews: readonly HoldingReview[] = [],
): boolean {
  const decided = new Set(reviews.flatMap(({ holdingId, decision }) => (decision ? [holdingId] : [])))
  return note.trim() !== '' || (holdings.length > 0 && holdings.every(({ id }) => decided.has(id)))
}
