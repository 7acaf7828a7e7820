import type { Translate } from '#app/i18n/i18n.ts'
import { signedYiText, yiText } from '#app/i18n/numbers/yiTexts.ts'
import type { fetchNorthboundFlows, fetchReviewIndexCards } from '#market-data/end-of-day/endOfDayReaders.ts'
import type { LimitListRow } from '#market-data/reference/fetchLimitList.ts'
import { hasEditionFeature } from '#packages/core/markets/edition.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { dashedTradeDate } from '#packages/core/markets/zones/tradeDates.ts'
import { MISSING_NUMBER } from '#packages/core/numbers/decimals.ts'
import { readSentiment, type Sentiment } from './sentiment.ts'

const YUAN_PER_YI = 100_000_000
const SHOWN_LIMIT_UPS = 8

export type IndexCardItem = Awaited<ReturnType<typeof fetchReviewIndexCards>>[number]
export type NorthFlow = Awaited<ReturnType<typeof fetchNorthboundFlows>>[number]

/** One day's money of the whole market, in hundred millions. */
export interface FundFlowDay {
  tradeDate: string
  netAmount: number | null
  buyElgAmount: number | null
}

/** What the sources have said about a day. */
export interface MarketOverviewInput {
  /** The day of the figures, "YYYY-MM-DD". */
  tradeDate: string
  up: number | null
  down: number | null
  /** The counts are those of the stocks that the screener knows, because no source has counted the market. */
  isSample: boolean
  /** In hundred millions. */
  floatMvYi: number | null
  fundFlows: readonly FundFlowDay[]
  northFlows: readonly NorthFlow[]
  /** Null when the list could not be read. */
  limitList: readonly LimitListRow[] | null
  indices: readonly IndexCardItem[]
}

export interface BreadthCard {
  key: 'limitUp' | 'limitDown' | 'advance' | 'decline' | 'turnover' | 'north'
  labelKey: string
  value: string
  /** The text that says where the figure comes from. */
  deltaKey: string
  tone: 'up' | 'down' | 'flat'
}

export interface ReviewMarketOverview extends Omit<MarketOverviewInput, 'limitList' | 'northFlows'> {
  limitUp: number | null
  limitDown: number | null
  /** The day's net flow. Since 2024 the exchanges tell only what was traded. */
  northNetYi: number | null
  fundNetYi: number | null
  /** The strongest first, of the day that `limitListDate` names. */
  limitUps: LimitListRow[]
  /** Older than `tradeDate` while the day's list has not come out. Empty when there is no list. */
  limitListDate: string
  breadth: BreadthCard[]
  sentiment: Sentiment
}

export function assembleMarketOverview(input: MarketOverviewInput, t: Translate): ReviewMarketOverview {
  const { limitList, northFlows, ...figures } = input
  const limitListDate = limitList ? limitListDateOf(limitList) || input.tradeDate : ''
  const limits = limitList && limitListDate === input.tradeDate ? readLimits(limitList) : NO_LIMITS
  const north = northFlows.find(({ tradeDate }) => tradeDate === input.tradeDate)
  const northNetYi = north?.metric === 'net_flow' ? north.northMoney : null
  const fundNetYi = input.fundFlows.find(({ tradeDate }) => tradeDate === input.tradeDate)?.netAmount ?? null
  const { up, down } = input
  return {
    ...figures,
    limitUp: limits.limitUp,
    limitDown: limits.limitDown,
    northNetYi,
    fundNetYi,
    limitUps: strongestLimitUps(limitList ?? []),
    limitListDate,
    breadth: buildBreadthCards(input, limits, north),
    sentiment: readSentiment({ up, down, ...limits, northYi: northNetYi, fundYi: fundNetYi }, t),
  }
}

/** Such as "2026-03-03". Empty when the list is. */
export function limitListDateOf(rows: readonly LimitListRow[]): string {
  return dashedTradeDate(rows[0]?.tradeDate ?? '')
}

const NO_LIMITS = { limitUp: null, limitDown: null, brokenLimit: null, sealedYi: null, leaderHeight: null }

function readLimits(rows: readonly LimitListRow[]): Record<keyof typeof NO_LIMITS, number | null> {
  const at = (limit: string) => rows.filter((row) => row.limit === limit)
  const sealed = at('U')
  const amounts = sealed.map(({ fdAmount }) => fdAmount).filter(isFiniteNumber)
  return {
    limitUp: sealed.length,
    limitDown: at('D').length,
    brokenLimit: at('Z').length,
    sealedYi: amounts.length > 0 ? amounts.reduce((sum, amount) => sum + amount, 0) / YUAN_PER_YI : null,
    leaderHeight: Math.max(0, ...sealed.map(({ limitTimes }) => limitTimes)),
  }
}

/** The longest rows of limit-ups first, and of those the ones that most wait to buy. */
function strongestLimitUps(rows: readonly LimitListRow[]): LimitListRow[] {
  return rows
    .filter(({ limit }) => limit === 'U')
    .toSorted((a, b) => b.limitTimes - a.limitTimes || (b.fdAmount ?? 0) - (a.fdAmount ?? 0))
    .slice(0, SHOWN_LIMIT_UPS)
}

function buildBreadthCards(
  { up, down, isSample, floatMvYi }: MarketOverviewInput,
  { limitUp, limitDown }: Pick<ReviewMarketOverview, 'limitUp' | 'limitDown'>,
  north: NorthFlow | undefined,
): BreadthCard[] {
  const count = (value: number | null) => value?.toLocaleString('en') ?? MISSING_NUMBER
  const isNet = north?.metric === 'net_flow'
  const amount = north?.northMoney ?? null
  const northText = isNet ? signedYiText(amount) : yiText(amount)
  const card = (
    key: BreadthCard['key'],
    value: string,
    source: string,
    tone: BreadthCard['tone'],
    name: string = key,
  ): BreadthCard => ({
    key,
    labelKey: `reviewDomain.market.breadth.${name}`,
    value,
    deltaKey: `reviewDomain.market.${value === MISSING_NUMBER ? 'breadthSource.missing' : source}`,
    tone,
  })
  const counted = `breadthSource.${isSample ? 'screenerSample' : 'dailyCount'}`
  return [
    card('limitUp', count(limitUp), 'breadthDelta.limitUpPool', limitUp ? 'up' : 'flat'),
    card('limitDown', count(limitDown), 'breadthDelta.limitDownPool', limitDown ? 'down' : 'flat'),
    card('advance', count(up), counted, up === null ? 'flat' : 'up'),
    card('decline', count(down), counted, down === null ? 'flat' : 'down'),
    card('turnover', yiText(floatMvYi), 'breadthSource.dailyInfo', 'flat'),
    ...(hasEditionFeature('northbound')
      ? [
          card(
            'north',
            northText,
            isNet ? 'breadthDelta.hsgt' : 'breadthDelta.hsgtTotal',
            !isNet || amount === null ? 'flat' : amount >= 0 ? 'up' : 'down',
            isNet ? 'northNet' : 'northTurnover',
          ),
        ]
      : []),
  ]
}
