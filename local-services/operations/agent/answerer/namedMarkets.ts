/*
 * Finds which board market a question names, in several languages, and can take that name out so
 * that the rest is read without it. Both functions share one table of patterns.
 */
import { BOARD_MARKETS, type BoardMarket } from '#local-services/market/catalogue/boards.ts'

const NAMED_MARKETS: Record<BoardMarket, RegExp> = {
  CN: /A股|沪深(?!300)|两市|a-shares?|chinese|mainland/i,
  HK: /港股|hong kong|\bhk (?=stocks?\b|shares?\b|companies\b|market\b)|香港|홍콩/i,
  // "Does it help us?" names no market.
  US: /美股|美国|\b(?:US|U\.S\.)(?!\w)|\b[Uu]s (?=stocks?\b|shares?\b|tech\b|(?:large|small|mid)[- ]caps?\b|markets?\b|equities\b)|\b[Ii]n the us\b|\b[Aa]merican?\b|[Ww]all [Ss]treet|\b[Nn]ew [Yy]ork\b|米国|미국/,
}

export function marketNamedIn(question: string): BoardMarket | undefined {
  // If a question names two markets, the order of BOARD_MARKETS decides, not that of the words.
  return BOARD_MARKETS.find((market) => NAMED_MARKETS[market].test(question))
}

/** "港股里低估值的股票": the market is no condition on its stocks. */
export function withoutMarketName(question: string): string {
  return Object.values(NAMED_MARKETS).reduce((text, words) => text.replace(words, ' '), question)
}
