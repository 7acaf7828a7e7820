/*
 * Gathers what the review plan is built from and hands it to `buildReviewPlan`, both during render
 * and on demand. For a past day the live inputs are held back: there are no candidates to quote,
 * and news and market overview are disabled. Board names are instead looked up for the marks that
 * were saved.
 */
import { useMemo } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { useSettledQuotes } from '#features/review/data/useSettledQuotes.ts'
import { buildMarketFacts } from '#features/review/market/marketFacts.ts'
import { useReviewMarketOverview } from '#features/review/market/useReviewMarketOverview.ts'
import { useReviewNewsEvents } from '#features/review/news/useReviewNewsEvents.ts'
import { useReviewBoardFlows } from '#features/review/sectors/useSectorData.ts'
import { useConvergence } from '#features/review/stocks/useConvergence.ts'
import { useFiguresDate, useIsPastReview, useReviewDay, useReviewWorkflow } from '#features/review/window/reviewDay.ts'
import { planCandidates } from '#packages/core/review/planStocks.ts'
import { useInstrumentNames } from '#market-data/instruments/instrumentNames.ts'
import { watchItemToInstrument } from '#state/review/model/model.ts'
import { useReviewWorkspaceStore } from '#state/review/useReviewWorkspaceStore.ts'
import { buildReviewPlan, type PlanSources } from './buildReviewPlan.ts'

/** The plan of the day, and a way to build it from what was typed a moment ago. */
export function useReviewPlan() {
  const { t } = useI18n()
  const { nameOf } = useInstrumentNames()
  const { reviewMarket } = useReviewDay()
  const isPast = useIsPastReview()
  // Without a selector this subscribes to the whole store, so each change to it builds the plan
  // again.
  const review = useReviewWorkspaceStore()
  const { watchItems, sectorMarks } = useReviewWorkflow()
  const boardNameOf = useMarkedBoardNames(isPast && Object.keys(sectorMarks).length > 0)
  const candidates = useMemo(
    () => (isPast ? [] : planCandidates(watchItems).map(watchItemToInstrument)),
    [isPast, watchItems],
  )
  const quotes = useSettledQuotes(candidates, useFiguresDate())
  const { facts, metricsOf } = useConvergence()
  // News is asked for only when the review is of the current day and of the CN market.
  const { events } = useReviewNewsEvents({ enabled: !isPast && reviewMarket === 'CN' })
  const { overview } = useReviewMarketOverview({ enabled: !isPast })
  const sources: PlanSources = {
    isPast,
    t,
    nameOf,
    quotes,
    facts,
    metricsOf,
    marketFacts: overview ? buildMarketFacts(overview, t) : [],
    news: events,
    boardNameOf,
  }
  return {
    plan: buildReviewPlan(review, sources),
    // Reads the store at the moment of the call, since `review` above is from the last render. The
    // sources are still those of that render.
    buildNow: () => buildReviewPlan(useReviewWorkspaceStore.getState(), sources),
  }
}

/** Names the boards that the user has marked. */
function useMarkedBoardNames(enabled: boolean): (id: string) => string | undefined {
  // Both hooks run in each render, as React requires; the flag decides whether they are enabled.
  const boards = [useReviewBoardFlows('industry', 1, enabled), useReviewBoardFlows('concept', 1, enabled)]
  // Industry boards are searched first. The result is undefined while the lists are absent or the
  // code isn't in them.
  return (id) => boards.flatMap(({ value }) => value?.boards ?? []).find(({ code }) => code === id)?.name
}
