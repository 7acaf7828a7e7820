/*
 * Turns the review state and the findings of the other steps into one ReviewPlan. buildReviewPlan
 * picks one of three ways: the stored plan of a completed day, a reduced plan for a past day, or a
 * live plan with quotes, votes and news. The last two share plannedStocksOf for the choice of
 * stocks and ownTarget for what the user wrote about them, and liveTarget adds the market's
 * figures on top. Nothing is written to the store here.
 */
import type { Translate } from '#app/i18n/i18n.ts'
import type { ConvergeFacts } from '#features/review/data/convergeFacts.ts'
import type { SettledQuotes } from '#features/review/data/useSettledQuotes.ts'
import type { MarketFact } from '#features/review/market/marketFacts.ts'
import { groupWatchItemsByIndustry, type ConvergeMetrics } from '#features/review/stocks/converge.ts'
import { reviewHoldingsOf } from '#features/review/window/completion.ts'
import { isReviewCompleted, workflowOf } from '#features/review/window/reviewDay.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { withoutUndefined } from '#packages/core/records/withoutUndefined.ts'
import { openHoldingOf } from '#packages/core/review/ledger/openHoldingOf.ts'
import { plannedStocksOf, type PlannedStock } from '#packages/core/review/planStocks.ts'
import { activeWatchItems, reviewSymbolKey, type WatchItem } from '#packages/core/review/records/watchItems.ts'
import {
  decisionLabelKey,
  LIMIT_UP_SOURCE_ID,
  WATCH_SOURCE_LABEL_KEYS,
  watchItemToInstrument,
} from '#state/review/model/model.ts'
import type { ReviewFields } from '#state/review/ReviewState.ts'
import { readStoredPlan, type PlanSector, type ReviewPlan, type ReviewPlanTarget } from './ReviewPlan.ts'

/**
 * The limit applies after the filter and in the order of the news list: of eight planned events,
 * the first six are kept.
 */
const MAX_PLANNED_NEWS = 6
/**
 * Limits the titles that are stored with a stock, not newsHitCount, which still counts every hit.
 */
const MAX_NEWS_HITS = 2

/** A news event as the plan needs it. */
export interface PlanNews {
  id: string
  title: string
  /** The keys of the stocks that it names. */
  stockKeys: readonly string[]
}

/** What the other steps know about the day. */
export interface PlanSources {
  isPast: boolean
  t: Translate
  nameOf: (stock: StockInfo) => string
  marketFacts: readonly MarketFact[]
  /** In the order of the news list. */
  news: readonly PlanNews[]
  /**
   * Looked up by qualified code, such as 600526.SH, unlike the votes and the news, which go by the
   * shorter key.
   */
  quotes: SettledQuotes
  facts: ConvergeFacts
  metricsOf: (symbol: string) => ConvergeMetrics | undefined
  /** The name of a marked board. Undefined when it isn't known. */
  boardNameOf: (id: string) => string | undefined
}

/** What was sealed stays as it was. Otherwise the plan follows from the day's work. */
export function buildReviewPlan(review: ReviewFields, sources: PlanSources): ReviewPlan {
  // Undefined both for a day that isn't completed and for a completed one whose stored plan can't
  // be read. Either way the plan is then built anew.
  const sealed = isReviewCompleted(review)
    ? readStoredPlan(review.snapshotsByDate[review.reviewDate]?.payload)
    : undefined
  return sealed ?? (sources.isPast ? rebuildPastPlan(review, sources) : buildLivePlan(review, sources))
}

/** Of a past day only the user's own work is known. */
function rebuildPastPlan(review: ReviewFields, sources: PlanSources): ReviewPlan {
  const { watchItems, sectorMarks } = workflowOf(review)
  const sectors: PlanSector[] = groupWatchItemsByIndustry(watchItems, sources.facts.fundamentals)
  // A marked board without a known name goes by its id. It is left out when a sector of the
  // watched stocks has the same id or the same name, so that the main line doesn't list it twice.
  const marked = Object.keys(sectorMarks)
    .map((id) => ({ id, name: sources.boardNameOf(id) ?? id }))
    .filter(({ id, name }) => !sectors.some((sector) => sector.id === id || sector.name === name))
  return {
    marketFacts: [],
    mainline: [...sectors, ...marked],
    observationTargets: plannedStocksOf(workflowOf(review)).map((stock) => ({
      ...ownTarget(stock, sources),
      newsHitCount: stock.item.newsEventIds?.length ?? 0,
      promoted: false,
      onDragon: false,
    })),
    droppedTargets: droppedTargetsOf(watchItems, sources),
    plannedNews: [],
    holdingActions: [],
  }
}

function buildLivePlan(review: ReviewFields, sources: PlanSources): ReviewPlan {
  const { t, nameOf, news, marketFacts, facts } = sources
  const { watchItems, newsActions } = workflowOf(review)
  const reviews = review.holdingReviewsByDate[review.reviewDate] ?? []
  // A holding without a review today still gets an action: its decision is undefined, and
  // decisionLabelKey supplies the label for that.
  const decisionOf = (id: string) => reviews.find(({ holdingId }) => holdingId === id)?.decision
  // The watched stocks get their display names before they are grouped, so the grouping works with
  // the same names as the targets. The rebuilt past plan groups them with the names they were
  // stored with.
  return {
    marketFacts: [...marketFacts],
    mainline: groupWatchItemsByIndustry(
      watchItems.map((item) => ({ ...item, name: nameOf(watchItemToInstrument(item)) })),
      facts.fundamentals,
    ),
    observationTargets: plannedStocksOf(workflowOf(review)).map((stock) => liveTarget(stock, review, sources)),
    droppedTargets: droppedTargetsOf(watchItems, sources),
    plannedNews: news
      .filter(({ id }) => newsActions[id] === 'planned')
      .slice(0, MAX_PLANNED_NEWS)
      .map(({ title }) => title),
    holdingActions: reviewHoldingsOf(review.holdings, review.reviewMarket).map((holding) => ({
      name: [nameOf(watchItemToInstrument(holding)), holding.accountName].filter(Boolean).join(' · '),
      symbol: holding.symbol,
      decision: t(decisionLabelKey(decisionOf(holding.id))),
    })),
  }
}

function droppedTargetsOf(watchItems: readonly WatchItem[], sources: PlanSources) {
  // Dropped stocks are kept in a list of their own, with no more than name, symbol and source.
  const dropped = activeWatchItems(watchItems).filter(({ stage }) => stage === 'dropped')
  return dropped.map((item) => identify(item, sources))
}

/** What a day's own work says about a stock. */
function ownTarget({ item, planned }: PlannedStock, sources: PlanSources) {
  // Empty texts become undefined and are then removed, so a missing field and an empty one look
  // alike in the plan. A stance of "observe" is removed too: readers have to take its absence for
  // "observe" or for no planned entry.
  return withoutUndefined({
    ...identify(item, sources),
    carried: item.carriedFromDate ? true : undefined,
    note: item.note || undefined,
    stance: planned && planned.stance !== 'observe' ? planned.stance : undefined,
    priceLevel: planned?.priceLevel || undefined,
    condition: planned?.condition || undefined,
  })
}

function liveTarget(stock: PlannedStock, { holdings }: ReviewFields, sources: PlanSources): ReviewPlanTarget {
  const { item } = stock
  // Each source has its own key: news and votes use this one, quotes the qualified code, and
  // metrics the symbol as it stands in the item. A wrong key raises no error, the figure is just
  // missing.
  const key = reviewSymbolKey(item.symbol)
  const quote = sources.quotes[toQualifiedCode(watchItemToInstrument(item))]
  const hits = sources.news.filter(({ stockKeys }) => stockKeys.includes(key))
  const metrics = sources.metricsOf(item.symbol)
  const votes = sources.facts.resonance.get(key)
  // Figures that aren't known drop out, but a zero stays: a moneyflowWan of null is removed and
  // one of 0 is kept. The flags promoted and onDragon are always set, and promoted means that an
  // open holding of the stock exists. With three hits, newsHitCount is 3 and newsHits has two
  // entries.
  return withoutUndefined({
    ...ownTarget(stock, sources),
    newsHitCount: hits.length,
    newsHits: hits.length > 0 ? hits.slice(0, MAX_NEWS_HITS).map(({ id, title }) => ({ id, title })) : undefined,
    promoted: openHoldingOf(holdings, watchItemToInstrument(item)) !== null,
    onDragon: metrics?.onDragon ?? false,
    score: metrics?.score,
    limitUp: metrics?.limitUp ? (true as const) : undefined,
    moneyflowWan: metrics?.moneyflowWan ?? undefined,
    resonanceLong: votes?.longVotes,
    resonanceShort: votes?.shortVotes,
    resonanceNeutral: votes?.neutralVotes,
    lastPrice: quote?.price,
    lastPct: isFiniteNumber(quote?.changePercent) ? quote.changePercent : undefined,
  })
}

function identify(item: WatchItem, { t, nameOf }: PlanSources) {
  // An empty name falls back to the symbol, so a target isn't left without something to show.
  return { name: nameOf(watchItemToInstrument(item)) || item.symbol, symbol: item.symbol, source: sourceOf(item, t) }
}

function sourceOf({ carriedFromDate, source, sourceId, sourceLabel }: WatchItem, t: Translate): string {
  // The order matters. A stock that was carried over says so even if it first came from the
  // limit-up list, and a stored label is used before the general one for its kind of source.
  if (carriedFromDate) return t('residualUi.review.carriedFromYesterday')
  if (sourceId === LIMIT_UP_SOURCE_ID) return t('reviewFlow.marketStep.limitUpTitle')
  return sourceLabel || t(WATCH_SOURCE_LABEL_KEYS[source])
}
