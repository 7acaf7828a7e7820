import { normalizeMarketCode } from '#packages/core/markets/codes/normalizeMarketCode.ts'
import { byEdition } from '#packages/core/markets/edition.ts'
import { SETTLEMENT_RULES, type SettledMarket } from '#packages/core/markets/settledDays.ts'
import { dateKeyOfDay, twoDigits } from '#packages/core/markets/zones/days.ts'
import { zonedDay } from '#packages/core/markets/zones/zoneOffset.ts'
import { isOneOf } from '#packages/core/records/readFields.ts'

export type ReviewMarket = SettledMarket

/** The market of every record that names none. */
export const DEFAULT_REVIEW_MARKET: ReviewMarket = 'CN'

/** The markets that can be reviewed, in the order of the switch. The first one stands in for an unknown market. */
export const REVIEW_MARKETS: readonly ReviewMarket[] = byEdition<ReviewMarket[]>({
  cn: ['CN', 'HK', 'US', 'GLOBAL'],
  global: ['US', 'HK', 'CN', 'GLOBAL'],
})

export const REVIEW_STEP_IDS = ['market', 'sector', 'dragon', 'opportunity', 'news', 'stock', 'holdings'] as const
export type ReviewStepId = (typeof REVIEW_STEP_IDS)[number]

interface ReviewIndex {
  code: string
  name: string
  /** The key of the name in the reader's language. */
  nameKey?: string
  instrumentId?: string
}

type MarketCard = 'indices' | 'assets' | 'breadth' | 'summary' | 'leaders' | 'conclusion' | 'checklist'
type ConvergeSignal = 'resonance' | 'signal' | 'fundamental' | 'limitUp' | 'dragon' | 'moneyflow'

/** What sets the review of one market apart. */
export interface ReviewMarketProfile {
  timeZone: string
  currency: string
  /** Those without an identifier are shown by their name only. */
  indices: readonly ReviewIndex[]
  /** The cards of the market step, in their order. */
  cards: readonly MarketCard[]
  steps: readonly ReviewStepId[]
  /** Which facts are loaded about a candidate stock. */
  convergeSignals: readonly ConvergeSignal[]
  /** The market's code at the market overview. Absent when it has no overview. */
  overviewMarket?: string
  hasSettlementCountdown: boolean
  /** The local hour from which a day's figures are final. The mainland's countdown has its own schedule. */
  settledHour?: number
}

/** News and the Dragon-Tiger list are those of the mainland. */
const FOREIGN_STEPS: readonly ReviewStepId[] = ['market', 'sector', 'stock', 'holdings']
const FOREIGN_CARDS: readonly MarketCard[] = ['indices', 'breadth', 'summary', 'leaders', 'conclusion', 'checklist']

const REVIEW_MARKET_PROFILES: Record<ReviewMarket, ReviewMarketProfile> = {
  CN: {
    timeZone: SETTLEMENT_RULES.CN.timeZone,
    currency: 'CNY',
    indices: [
      { code: '000001.SH', name: '上证指数', instrumentId: 'cn.index.sse.000001' },
      { code: '399001.SZ', name: '深证成指', instrumentId: 'cn.index.szse.399001' },
      { code: '399006.SZ', name: '创业板指', instrumentId: 'cn.index.szse.399006' },
      { code: '000688.SH', name: '科创50', instrumentId: 'cn.index.sse.000688' },
    ],
    cards: ['indices', 'breadth', 'conclusion', 'checklist'],
    steps: ['market', 'sector', 'dragon', 'news', 'stock', 'holdings'],
    convergeSignals: ['resonance', 'signal', 'fundamental', 'limitUp', 'dragon', 'moneyflow'],
    overviewMarket: 'CN',
    hasSettlementCountdown: true,
  },
  HK: {
    timeZone: SETTLEMENT_RULES.HK.timeZone,
    currency: 'HKD',
    indices: [
      {
        code: 'HSI.HK',
        name: 'Hang Seng Index',
        nameKey: 'reviewFlow.globalMarket.index.HSI',
        instrumentId: 'global.hk-index.infoway.hsi-hk',
      },
      {
        code: 'HSCEI.HK',
        name: 'Hang Seng China Enterprises',
        nameKey: 'reviewFlow.globalMarket.index.HSCEI',
        instrumentId: 'global.hk-index.infoway.hscei-hk',
      },
      {
        code: 'HSTECH.HK',
        name: 'Hang Seng Tech',
        nameKey: 'reviewFlow.globalMarket.index.HSTECH',
        instrumentId: 'global.hk-index.infoway.hstech-hk',
      },
    ],
    cards: FOREIGN_CARDS,
    steps: FOREIGN_STEPS,
    convergeSignals: ['resonance', 'signal'],
    overviewMarket: 'HK',
    hasSettlementCountdown: true,
    settledHour: SETTLEMENT_RULES.HK.settledHour,
  },
  US: {
    timeZone: SETTLEMENT_RULES.US.timeZone,
    currency: 'USD',
    indices: [
      {
        code: 'SPX',
        name: 'S&P 500',
        nameKey: 'reviewFlow.globalMarket.index.SPX',
        instrumentId: 'global.us-index.infoway.spx-us',
      },
      {
        code: 'IXIC',
        name: 'Nasdaq Composite',
        nameKey: 'reviewFlow.globalMarket.index.IXIC',
        instrumentId: 'global.us-index.infoway.ixic-us',
      },
      {
        code: 'DJI',
        name: 'Dow Jones Industrial',
        nameKey: 'reviewFlow.globalMarket.index.DJI',
        instrumentId: 'global.us-index.infoway.dji-us',
      },
    ],
    cards: FOREIGN_CARDS,
    steps: FOREIGN_STEPS,
    convergeSignals: ['resonance', 'signal'],
    overviewMarket: 'US',
    hasSettlementCountdown: true,
    settledHour: SETTLEMENT_RULES.US.settledHour,
  },
  GLOBAL: {
    timeZone: SETTLEMENT_RULES.GLOBAL.timeZone,
    currency: 'USD',
    indices: [
      {
        code: 'BTC/USDT',
        name: 'Bitcoin',
        nameKey: 'reviewFlow.globalMarket.index.BTC',
        instrumentId: 'global.crypto-spot.binance.btcusdt',
      },
      {
        code: 'ETH/USDT',
        name: 'Ether',
        nameKey: 'reviewFlow.globalMarket.index.ETH',
        instrumentId: 'global.crypto-spot.binance.ethusdt',
      },
      {
        code: 'XAU/USD',
        name: 'Gold',
        nameKey: 'reviewFlow.globalMarket.index.XAU',
        instrumentId: 'global.commodity.infoway.xauusd',
      },
      {
        code: 'EUR/USD',
        name: 'Euro / US Dollar',
        nameKey: 'reviewFlow.globalMarket.index.EUR',
        instrumentId: 'global.fx.infoway.eurusd',
      },
    ],
    cards: ['assets', 'conclusion', 'checklist'],
    steps: ['market', 'stock', 'holdings'],
    convergeSignals: ['resonance', 'signal'],
    hasSettlementCountdown: true,
  },
}

/** The time zone of each market's days, and the local hour from which a day is final. */
export const REVIEW_MARKET_TABLE = SETTLEMENT_RULES

export function isReviewMarket(value: unknown): value is ReviewMarket {
  return typeof value === 'string' && Object.hasOwn(REVIEW_MARKET_TABLE, value)
}

export function reviewMarketProfile(market: ReviewMarket): ReviewMarketProfile {
  return REVIEW_MARKET_PROFILES[market]
}

export function isReviewStepAvailable(market: ReviewMarket, step: string): boolean {
  return isOneOf(step, REVIEW_MARKET_PROFILES[market].steps)
}

/** The "YYYY-MM-DD" on the market's own clock. */
export function reviewMarketToday(timeMs = Date.now(), market: ReviewMarket = DEFAULT_REVIEW_MARKET): string {
  return dateKeyOfDay(zonedDay(timeMs, REVIEW_MARKET_TABLE[market].timeZone))
}

/** The review market in which an instrument of a market such as "SH" is counted. */
export function reviewMarketOfInstrument(market: string): ReviewMarket {
  const code = normalizeMarketCode(market)
  if (code === 'HK' || code === 'US') return code
  return code && ['SH', 'SZ', 'BJ', 'CSI', 'FUTURES'].includes(code) ? 'CN' : 'GLOBAL'
}

/** The first market offered counts every holding, so that none seems lost. Each other one counts its own. */
export function countsInReview(reviewMarket: ReviewMarket, instrumentMarket: string): boolean {
  return reviewMarket === REVIEW_MARKETS[0] || reviewMarketOfInstrument(instrumentMarket) === reviewMarket
}

/** Such as "19:00": the local time from which a day of the market is final. */
export function settledClock(market: ReviewMarket): string {
  return `${twoDigits(REVIEW_MARKET_TABLE[market].settledHour % 24)}:00`
}
