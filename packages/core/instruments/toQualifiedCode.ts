/*
 * Gives a code the spelling that names its market, in two stages. Strict patterns first settle
 * codes that are already in normal form; whatever they leave undefined goes through the slower
 * general rules, where special codes come before the market is worked out.
 */
import {
  isAShareMarket,
  marketFromSymbol,
  normalizeMarketCode,
} from '#packages/core/markets/codes/normalizeMarketCode.ts'
import { trimmedText } from '#packages/core/records/trimmedText.ts'
import { withoutStraySuffix } from './spelling/futuresCodes.ts'
import { qualifyBareCsiCode, spellCode } from './spelling/normalizeCodeForMarket.ts'
import { csiIndexAlias, fixedQualifiedCode, hkIndexCode } from './spelling/specialCodes.ts'
import { isTqsdkSymbol } from './spelling/tqsdkSymbols.ts'

export interface CodeAndMarket {
  code?: string | undefined
  market?: string | null | undefined
}

const DIGITS = /^\d+$/
const PLAIN_TICKER = /^[A-Z]+(?:\/[A-Z]+)?$/
const PLAIN_CONTRACT = /^[A-Z]+\d{3,4}\.(?:SHF|DCE|ZCE|CFX|INE|GFEX)$/

/** The code that names its market: 600519.SH, RB9999.SHF, AAPL. Where no rule applies, the code as given. */
export function toQualifiedCode(symbol: CodeAndMarket): string {
  return qualifyPlainCode(symbol) ?? qualifyLooseCode(withoutStraySuffix(trimmedText(symbol?.code)), symbol?.market)
}

/** The shapes that nearly every normalised record has. They skip the general rules, which cost several times as much. */
export function qualifyPlainCode(symbol: CodeAndMarket): string | undefined {
  if (typeof symbol?.code !== 'string') return undefined
  const { code, market } = symbol
  // With HK, 00700 becomes 00700.HK. A code that already has a suffix fails the digit test and
  // goes on to the general rules.
  if (isAShareMarket(market) || market === 'HK') return DIGITS.test(code) ? `${code}.${market}` : undefined
  // A ticker in small letters or with a dot, such as BRK.B, is left to the general rules.
  if (market === 'US' || market === 'FX') return PLAIN_TICKER.test(code) ? code : undefined
  return PLAIN_CONTRACT.test(code) ? code : undefined
}

function qualifyLooseCode(code: string, marketText: unknown): string {
  const special = fixedQualifiedCode(code) ?? hkIndexCode(code, marketText)
  if (special) return special
  if (!code || isTqsdkSymbol(code)) return code

  const shownMarket = marketFromSymbol(code)
  // A futures contract recognised by its code outranks the record's market. Otherwise the record's
  // market wins, and the one the code shows only fills in.
  const market = shownMarket === 'FUTURES' ? shownMarket : (normalizeMarketCode(marketText) ?? shownMarket)
  if (!market) return code
  if (market !== 'CSI') return spellCode(code, market, 'preserve') ?? code
  const upper = code.toUpperCase()
  // 000300.CSI becomes 000300.SH; a dotted code without an alias is only put in capitals.
  return upper.includes('.') ? (csiIndexAlias(upper) ?? upper) : qualifyBareCsiCode(upper)
}
