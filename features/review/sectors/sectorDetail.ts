// The stocks of a board, with what makes the strong ones strong.
import { compareNames } from '#app/i18n/compareNames.ts'
import type { Translate } from '#app/i18n/i18n.ts'
import { SourceReads, type ReviewFailure } from '#features/review/data/failures.ts'
import type { Loaded } from '#features/review/data/useReviewData.ts'
import { marketDataApi } from '#market-data/facade/marketDataApi.ts'
import type { InstrumentNames } from '#market-data/instruments/instrumentNames.ts'
import type { BoardDetail } from '#market-data/reference/boardDetail.ts'
import type { BoardKind } from '#market-data/reference/boardMoneyFlow.ts'
import { newsApi } from '#market-data/reference/news/newsApi.ts'
import type { NewsItem } from '#market-data/reference/news/newsReaders.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { dashedTradeDate } from '#packages/core/markets/zones/tradeDates.ts'
import { reviewMarketOfSymbol, toReviewInstrument } from '#state/review/model/model.ts'

type Member = BoardDetail['members'][number]

/** A member that traded on the day. */
export interface SectorStock {
  stock: StockInfo
  price: number
  /**
   * Always a finite number, since members without one are filtered out before this is built.
   */
  changePercent: number
  /** In hundred millions. */
  netInflow: number | null
  limitTimes: number
  /** In yuan. */
  sealedAmount: number | null
  /**
   * Up to three tags from the day's trading, followed by up to two about who bought.
   */
  tags: string[]
  /** The known trader who bought it, in Chinese. */
  trader: string | null
}

export interface SectorDetail {
  /** The strongest first. */
  members: SectorStock[]
  news: NewsItem[]
  /** From 0 to 1. Null when no member has a quote. */
  upRatio: number | null
  limitUpCount: number
  /**
   * The longest row of limit-ups among the sealed members, or 0 when there are none.
   */
  leaderLimitTimes: number
  sealedAmount: number | null
  tradeDate: string
}

/**
 * Member flows arrive in ten thousands of yuan and are shown in hundred millions: 9000 becomes
 * 0.9.
 */
const WAN_PER_YI = 10_000
const SHOWN_NEWS = 5
const MAX_TAGS = 3
const STRONG_SEAL_YUAN = 50_000_000
/**
 * Compared with the raw flow in ten thousands, before toSectorStock divides it, so 5000 means 50
 * million yuan.
 */
const STRONG_FLOW_WAN = 5000
const SEAT_NAME_LENGTH = 4

export async function loadSectorDetail(
  board: { kind: BoardKind; id: string; name: string; window: number },
  t: Translate,
): Promise<Loaded<SectorDetail>> {
  const reads = new SourceReads()
  // Both are fetched at once but fail differently. A rejected snapshot rejects the whole load, as
  // there is nothing to show without it, while the news goes through the reads, whose failures are
  // handed on beside the result.
  const [snapshot, news] = await Promise.all([
    marketDataApi.fetchBoardDetailSnapshot(board),
    reads.read('sectorNews', () => newsApi.fetchStockNews(board.id, board.kind, SHOWN_NEWS)),
  ])
  const detail = toSectorDetail(snapshot, t)
  // A board without members is not a failure. One that has members but not a single quote is, and
  // is reported as partial so that it can be told apart.
  const hasNoQuotes = snapshot.members.length > 0 && detail.members.length === 0
  const failures: ReviewFailure[] = hasNoQuotes ? [{ source: 'marketDaily', reason: 'partialRetry' }] : []
  return { value: { ...detail, news: news ?? [] }, failures: [...reads.failures, ...failures] }
}

/**
 * The members and the share of risers count quoted members only, whereas the limit-up figures are
 * taken from all members.
 */
export function toSectorDetail({ members, tradeDate }: BoardDetail, t: Translate): Omit<SectorDetail, 'news'> {
  const quoted = members.filter(({ pctChg }) => isFiniteNumber(pctChg))
  // Both conditions are needed, because a member at its lower limit can carry a count of times
  // too.
  const sealed = members.filter(({ limit, limitTimes }) => limit === 'U' && (limitTimes ?? 0) > 0)
  // Unknown amounts are left out of the sum. If none is known the total is null, not 0.
  const amounts = sealed.map(({ fdAmount }) => fdAmount).filter(isFiniteNumber)
  return {
    members: quoted.map((member) => toSectorStock(member, t)).sort(compareByStrength),
    upRatio: quoted.length > 0 ? quoted.filter(({ pctChg }) => pctChg! > 0).length / quoted.length : null,
    limitUpCount: sealed.length,
    leaderLimitTimes: Math.max(0, ...sealed.map(({ limitTimes }) => limitTimes ?? 0)),
    sealedAmount: amounts.length > 0 ? amounts.reduce((sum, amount) => sum + amount, 0) : null,
    tradeDate: dashedTradeDate(tradeDate),
  }
}

/**
 * Expects a member whose change is a finite number, which the filter in toSectorDetail ensures. A
 * missing flow stays null so that sorting can put it behind every known one, while a missing price
 * becomes 0.
 */
function toSectorStock(member: Member, t: Translate): SectorStock {
  const { tsCode, name, close, pctChg, mainNetAmount, limitTimes, fdAmount } = member
  return {
    stock: toReviewInstrument(tsCode, name, reviewMarketOfSymbol(tsCode)),
    price: close ?? 0,
    changePercent: pctChg!,
    netInflow: mainNetAmount === null ? null : mainNetAmount / WAN_PER_YI,
    limitTimes: limitTimes ?? 0,
    sealedAmount: fdAmount,
    tags: [...sectorStockTags(member, t), ...seatTags(member, t)],
    trader: member.hmName ? member.hmName.slice(0, SEAT_NAME_LENGTH) : null,
  }
}

/** What the day's trading says for or against a member. */
export function sectorStockTags(
  member: Pick<Member, 'limit' | 'limitTimes' | 'fdAmount' | 'openTimes' | 'mainNetAmount'>,
  t: Translate,
): string[] {
  const { limit, limitTimes, fdAmount, openTimes, mainNetAmount } = member
  const times = limitTimes ?? 0
  const isLimitUp = limit === 'U'
  // The order is a ranking, since only the first three that apply are kept. A second limit-up in a
  // row with 60 million yuan sealed, one reopening and a flow of 9000 meets four conditions, and
  // the strong flow is the one dropped.
  const tags = [
    isLimitUp &&
      (times > 1 ? t('reviewDomain.sector.tag.limit', { count: times }) : t('reviewDomain.sector.tag.limitUp')),
    isLimitUp && (fdAmount ?? 0) >= STRONG_SEAL_YUAN && t('reviewDomain.sector.tag.sealStrong'),
    limit && (openTimes ?? 0) > 0 && t('reviewDomain.sector.tag.divergence'),
    (mainNetAmount ?? 0) >= STRONG_FLOW_WAN && t('reviewDomain.sector.tag.flowStrong'),
    (mainNetAmount ?? 0) < 0 && t('reviewDomain.sector.tag.outflow'),
  ]
  return tags.filter((tag): tag is string => Boolean(tag)).slice(0, MAX_TAGS)
}

/**
 * A known trader takes the place of the institution tag, so the two never appear together.
 */
function seatTags({ hmName, institution, northTop10 }: Member, t: Translate): string[] {
  const tags = [
    northTop10 && t('reviewFlow.sectorDetail.seat.northTop'),
    // The trader's name follows the last tag.
    hmName ? t('reviewFlow.sectorDetail.seat.hotMoney') : institution && t('reviewFlow.sectorDetail.seat.institution'),
  ]
  return tags.filter((tag): tag is string => Boolean(tag))
}

/** Longer rows of limit-ups first, then larger inflows, then larger rises. */
function compareByStrength(a: SectorStock, b: SectorStock): number {
  // Each step decides only when the one before gives 0 or NaN. Two unknown flows give -Infinity
  // minus -Infinity, which is NaN and so passes on to the change. An unknown flow against a known
  // outflow still ranks last.
  return (
    b.limitTimes - a.limitTimes ||
    (b.netInflow ?? -Infinity) - (a.netInflow ?? -Infinity) ||
    b.changePercent - a.changePercent ||
    compareCodes(a, b)
  )
}

/**
 * Settles ties between different stocks, so their order doesn't hang on the order they arrived in.
 */
function compareCodes(a: SectorStock, b: SectorStock): number {
  return a.stock.code < b.stock.code ? -1 : 1
}

export interface SectorSort {
  key: 'score' | 'name' | 'price' | 'change' | 'flow'
  direction: 'desc' | 'asc'
}

const VALUES: Record<'price' | 'change' | 'flow', (stock: SectorStock) => number> = {
  price: ({ price }) => price,
  change: ({ changePercent }) => changePercent,
  flow: ({ netInflow }) => netInflow ?? -Infinity,
}

/** The largest come first, and names in their order, unless the direction is turned round. */
export function sortSectorStocks(
  stocks: readonly SectorStock[],
  { key, direction }: SectorSort,
  nameOf: InstrumentNames['nameOf'],
): SectorStock[] {
  // Every comparison below is written for "desc", and "asc" flips its sign. For names, "desc"
  // therefore means A to Z.
  const sign = direction === 'desc' ? 1 : -1
  const compare = (a: SectorStock, b: SectorStock) => {
    if (key === 'score') return compareByStrength(a, b)
    if (key === 'name') return compareNames(nameOf(a.stock), nameOf(b.stock)) || compareCodes(a, b)
    const valueOf = VALUES[key]
    // When both flows are unknown the difference is NaN, and the change decides. Full ties give 0,
    // and as the sort is stable they keep the order they came in.
    return valueOf(b) - valueOf(a) || b.changePercent - a.changePercent || 0
  }
  // Sorts a copy, so the list passed in keeps its order of strength.
  return stocks.toSorted((a, b) => sign * compare(a, b))
}
