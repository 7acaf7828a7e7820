import type { Translate } from '#app/i18n/i18n.ts'
import { formatTimeDiff } from '#app/i18n/time/dateTexts.ts'
import { isMarketTradingDay } from '#packages/core/markets/settledDays.ts'
import { dayOfDateKey, MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { dashedTradeDate } from '#packages/core/markets/zones/tradeDates.ts'
import { instantOnDay } from '#packages/core/markets/zones/zoneOffset.ts'
import {
  DEFAULT_REVIEW_MARKET,
  REVIEW_MARKET_TABLE,
  reviewMarketToday,
  settledClock,
  type ReviewMarket,
} from '#packages/core/review/reviewMarkets.ts'

/** Where a market's day stands on its way to final figures. */
export interface SettlementStatus {
  /** "syncing" is a day whose figures should be final, while the screen still shows older ones. */
  state: 'waiting' | 'syncing' | 'done' | 'closed'
  /** When the day's figures are final, in milliseconds. Null on a day without trading. */
  targetAtMs: number | null
  /** Such as "19:00", on the market's own clock. */
  targetClock: string
  /** The date of the figures that the screen shows. Empty while it shows none. */
  finalTradeDate: string
}

interface ShownFigures {
  officialTradeDate?: string | null
  tradeDate?: string
}

/** `committedDate` is the day whose figures have arrived. */
export function resolveSettlementStatus(
  committedDate = '',
  overview: ShownFigures | null = null,
  timeMs = Date.now(),
  market: ReviewMarket = DEFAULT_REVIEW_MARKET,
): SettlementStatus {
  const committed = dashedTradeDate(committedDate)
  const finalTradeDate = overview?.officialTradeDate || overview?.tradeDate || committed
  const today = reviewMarketToday(timeMs, market)
  if (!isMarketTradingDay(market, today)) {
    return { state: 'closed', targetAtMs: null, targetClock: '', finalTradeDate }
  }
  const { timeZone, settledHour } = REVIEW_MARKET_TABLE[market]
  const targetAtMs = instantOnDay(dayOfDateKey(today), settledHour * 60, timeZone)
  const state = timeMs < targetAtMs ? 'waiting' : committed === today ? 'done' : 'syncing'
  return { state, targetAtMs, targetClock: settledClock(market), finalTradeDate }
}

/** Which day's figures are shown, and when today's follow. */
export function settlementStatusText(
  { state, finalTradeDate: cutoff }: SettlementStatus,
  remainingMs: number,
  t: Translate,
): string {
  if (state === 'waiting') {
    const countdown = formatTimeDiff(Math.ceil(remainingMs / MINUTE_MS) * MINUTE_MS)
    return t('reviewFlow.marketStep.settlementWaiting', { cutoff, countdown })
  }
  if (state === 'syncing') return t('reviewFlow.marketStep.settlementSyncing', { cutoff })
  return cutoff ? t('reviewFlow.marketStep.settlementDone', { cutoff }) : t('reviewFlow.marketStep.closed')
}
