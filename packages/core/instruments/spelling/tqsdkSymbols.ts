/*
 * Turns exchange-first codes into ones that end with their market, trying the patterns for stocks,
 * continuous contracts and dated contracts in turn. The yes-or-no check runs the same conversion,
 * so the two cannot disagree.
 */
import { MARKET_BY_PREFIX } from '#packages/core/markets/codes/marketSpellings.ts'
import { normalizeFuturesExchange } from '#packages/core/markets/futures/futuresExchanges.ts'
import { INDEX_CONTRACT_DIGITS, MAIN_CONTRACT_DIGITS } from '#packages/core/markets/futures/futuresProducts.ts'
import { trimmedText } from '#packages/core/records/trimmedText.ts'

const STOCK = /^(SSE|SZSE|BSE)\.(\d{6})$/i
const CONTINUOUS = /^KQ\.([mi])@([A-Z]+)\.([A-Za-z_]+)$/
/**
 * The digits must follow the dot, so RB2405.SHF, with its exchange last, gives null.
 */
const DATED = /^([A-Z]+)\.([A-Za-z]+\d{3,4})$/

/** The exchange-first spellings: `SSE.600519`, `KQ.m@SHFE.rb`, `SHFE.rb2405`. */
export function isTqsdkSymbol(text: unknown): boolean {
  return tqsdkSymbolToCode(text) !== null
}

export function tqsdkSymbolToCode(value: unknown): string | null {
  const text = trimmedText(value)
  if (!text.includes('.')) return null

  const stock = STOCK.exec(text)
  if (stock) return `${stock[2]}.${MARKET_BY_PREFIX.get(stock[1]!.toUpperCase())}`

  const continuous = CONTINUOUS.exec(text)
  if (continuous) {
    const digits = continuous[1] === 'm' ? MAIN_CONTRACT_DIGITS : INDEX_CONTRACT_DIGITS
    return `${continuous[3]!.toUpperCase()}${digits}.${normalizeFuturesExchange(continuous[2]!)}`
  }

  const dated = DATED.exec(text)
  return dated && `${dated[2]!.toUpperCase()}.${normalizeFuturesExchange(dated[1]!)}`
}
