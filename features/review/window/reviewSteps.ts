import { planCandidates } from '#packages/core/review/planStocks.ts'
import type { WatchItem } from '#packages/core/review/records/watchItems.ts'
import { reviewMarketProfile, type ReviewMarket, type ReviewStepId } from '#packages/core/review/reviewMarkets.ts'

/** As many stocks as somebody can follow on one day, and as many as the poster has room for. */
export const MAX_PLAN_TARGETS = 10

interface ReviewStep {
  key: ReviewStepId
  labelKey: string
}

/** The way through a market's review. The holdings stand beside it. */
export function reviewStepsOf(market: ReviewMarket): ReviewStep[] {
  return reviewMarketProfile(market)
    .steps.filter((key) => key !== 'holdings')
    .map((key) => ({ key, labelKey: `reviewDomain.steps.${key}.label` }))
}

/** How many stocks must still be dropped before the plan opens. */
export function planBlockerCount(items: readonly WatchItem[]): number {
  return Math.max(0, planCandidates(items).length - MAX_PLAN_TARGETS)
}
