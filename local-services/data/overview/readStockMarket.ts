/*
 * Reads which stock market a request means and quotes that market's shares, as the common ground
 * of the overview and the rankings. The quoting is a generator that pauses after each share, so
 * its caller can let other work in between; the finished list is its return value.
 */
import { invalid } from '#local-services/http/Refusal.ts'
import { statusOn, type Names } from '#local-services/market/catalogue/Instrument.ts'
import type { BoardStanding, ShareStanding } from '#local-services/market/days/boardStandings.ts'
import type { Steps } from '#local-services/market/days/MarketDays.ts'
import type { MarketQuote } from '#local-services/market/readings/readQuote.ts'
import type { SimulatedMarket } from '#local-services/market/SimulatedMarket.ts'
import { OVERSEAS_MARKETS } from '#packages/core/markets/marketCode.ts'
import { upperText } from '#packages/core/records/trimmedText.ts'
import type { OverviewLanguage } from '#packages/core/wire/marketBoards.ts'

export const STOCK_MARKETS = ['CN', ...OVERSEAS_MARKETS] as const

export type StockMarket = (typeof STOCK_MARKETS)[number]

export interface QuotedShare extends ShareStanding {
  quote: MarketQuote
}

export type QuotedBoard = BoardStanding<QuotedShare>

export function readStockMarket(market: unknown): StockMarket {
  // Compared in upper case, so "us" finds US. A missing market matches nothing and is refused like
  // an unknown one.
  const code = STOCK_MARKETS.find((known) => known === upperText(market))
  if (!code) throw invalid(`market must be one of ${STOCK_MARKETS.join(', ')}.`)
  return code
}

/** The shares of a stock market that are not suspended. */
export function* quoteShares(market: SimulatedMarket, code: StockMarket, nowMs: number): Steps<QuotedShare[]> {
  const catalogue = market.catalogueAt(nowMs)
  const shares: QuotedShare[] = []
  // The classes are named in lower case: CN becomes cn-stock.
  for (const share of catalogue.ofClass(`${code.toLowerCase()}-stock`)) {
    if (statusOn(share, catalogue.day) !== 'active') continue
    const quote = market.quote(share, nowMs)
    const { last: price, previousClose, turnover } = quote
    const day = share.schedule.tradingDayOf(nowMs)
    // In percent and not rounded: a price of 11 after a close of 10 gives 10. Rounding is left to
    // the replies.
    shares.push({ share, day, quote, price, turnover, changePct: 100 * (price / previousClose - 1) })
    yield
  }
  return shares
}

export function nameIn(language: OverviewLanguage, { names }: { names: Names }): string {
  return language === 'zh-CN' ? names.zh : names.en
}
