import { invalid } from '#local-services/http/Refusal.ts'
import type { Board } from '#local-services/market/catalogue/boards.ts'
import { boardsOf, isMember } from '#local-services/market/catalogue/boards.ts'
import { statusOn, type Instrument, type Names } from '#local-services/market/catalogue/Instrument.ts'
import type { Steps } from '#local-services/market/days/MarketDays.ts'
import type { MarketQuote } from '#local-services/market/readings/readQuote.ts'
import type { SimulatedMarket } from '#local-services/market/SimulatedMarket.ts'
import { upperText } from '#packages/core/records/trimmedText.ts'
import type { OverviewLanguage } from '#packages/core/wire/marketBoards.ts'

export const STOCK_MARKETS = ['CN', 'HK', 'US', 'JP', 'KR', 'IN', 'TW'] as const

export type StockMarket = (typeof STOCK_MARKETS)[number]

export interface QuotedShare {
  share: Instrument
  quote: MarketQuote
  /** In percent, from the previous close. */
  changePct: number
  marketCap: number
}

/** A board's figures are sums of its members'. */
export interface QuotedBoard {
  board: Board
  members: QuotedShare[]
  /** The change of the members' market value, in percent. */
  changePct: number
  turnover: number
  marketCap: number
  /** The member that rose most. */
  leader: QuotedShare
}

export function readStockMarket(market: unknown): StockMarket {
  const code = STOCK_MARKETS.find((known) => known === upperText(market))
  if (!code) throw invalid(`market must be one of ${STOCK_MARKETS.join(', ')}.`)
  return code
}

/** The shares of a stock market that are not suspended. */
export function* quoteShares(market: SimulatedMarket, code: StockMarket, nowMs: number): Steps<QuotedShare[]> {
  const catalogue = market.catalogueAt(nowMs)
  const shares: QuotedShare[] = []
  for (const share of catalogue.ofClass(`${code.toLowerCase()}-stock`)) {
    if (statusOn(share, catalogue.day) !== 'active') continue
    shares.push(quoteShare(market, share, nowMs))
    yield
  }
  return shares
}

export function quoteShare(market: SimulatedMarket, share: Instrument, nowMs: number): QuotedShare {
  const quote = market.quote(share, nowMs)
  const changePct = 100 * (quote.last / quote.previousClose - 1)
  return { share, quote, changePct, marketCap: quote.last * (share.sharesOutstanding ?? 0) }
}

export function quoteBoards(
  shares: readonly QuotedShare[],
  ...[market, kind]: Parameters<typeof boardsOf>
): QuotedBoard[] {
  return boardsOf(market, kind).flatMap((board) => {
    const members = shares.filter(({ share }) => isMember(board, share))
    if (members.length === 0) return []
    const sumOf = (valueOf: (member: QuotedShare) => number) =>
      members.reduce((sum, member) => sum + valueOf(member), 0)
    const marketCap = sumOf((member) => member.marketCap)
    return {
      board,
      members,
      marketCap,
      changePct: 100 * (marketCap / sumOf((member) => member.marketCap / (1 + member.changePct / 100)) - 1),
      turnover: sumOf(({ quote }) => quote.turnover),
      leader: members.reduce((lead, other) => (other.changePct > lead.changePct ? other : lead)),
    }
  })
}

export function nameIn(language: OverviewLanguage, { names }: { names: Names }): string {
  return language === 'zh-CN' ? names.zh : names.en
}

/** In the form of the catalogue's rows. */
export function localizedNamesOf({ names }: { names: Names }): Record<string, string> {
  return { 'zh-CN': names.zh, en: names.en }
}
