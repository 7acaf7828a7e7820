import { LEADING_FUTURES_EXCHANGE, normalizeFuturesExchange } from '#packages/core/markets/futures/futuresExchanges.ts'
import { productByCode, productByMainSymbol } from '#packages/core/markets/futures/futuresProducts.ts'
import { upperText } from '#packages/core/records/trimmedText.ts'
import { marketFromSymbol } from './normalizeMarketCode.ts'
import { beforeFirstDot, splitSuffix } from './splitSuffix.ts'

const CONTRACT_SUFFIX = '\\.(?:SHF|DCE|ZCE|CFX|INE|GFEX|FUT|FUTURES)'
const CONTRACT = '[A-Z]{1,4}\\d{3,4}[A-Z]?'
const CONTINUOUS = new RegExp(`^(?:KQ\\.M@|[A-Z]{1,4}9999${CONTRACT_SUFFIX}$)`)
const DATED = new RegExp(`^(?:${LEADING_FUTURES_EXCHANGE}\\.${CONTRACT}|${CONTRACT}${CONTRACT_SUFFIX})$`)
const EXCHANGE_FIRST = new RegExp(`^(?:KQ\\.[MI]@[A-Z]+|${LEADING_FUTURES_EXCHANGE})\\.([A-Z_]+)`)
const SPOT_GOLD = /^AU99\.(99|95)(?:\.SGE)?$/
const LEADING_LETTERS = /^[A-Z_]*/

/** The key in the product table. It looks at the letters alone, so the US share "C" is corn: ask about futures only. */
export function resolveFuturesProductCode(symbol: unknown): string | null {
  const text = withTableSuffix(symbol)
  const purity = SPOT_GOLD.exec(text)?.[1]
  if (purity) return `AU99${purity}`
  return (
    knownProduct(EXCHANGE_FIRST.exec(text)?.[1]) ??
    productByMainSymbol.get(text)?.productCode ??
    // The root of continuous gold, AU9999, is also the code of the gold exchange's spot product.
    (CONTINUOUS.test(text) ? null : knownProduct(beforeFirstDot(text))) ??
    productOfLetters(LEADING_LETTERS.exec(text)?.[0] ?? '')
  )
}

/** The main continuous contract. The index contract (8888, `KQ.i@`) does not count. */
export function isContinuousFuturesSymbol(symbol: unknown): boolean {
  return CONTINUOUS.test(withTableSuffix(symbol))
}

/** CU8888.SHF passes too: its digits fit the pattern of a delivery month. */
export function isDatedFuturesContract(symbol: unknown): boolean {
  const text = withTableSuffix(symbol)
  return DATED.test(text) && !CONTINUOUS.test(text)
}

/** Whether the symbol by itself shows that it trades on a mainland futures exchange or the gold exchange. */
export function isFuturesSymbol(symbol: unknown): boolean {
  return marketFromSymbol(symbol) === 'FUTURES' || isContinuousFuturesSymbol(symbol) || isDatedFuturesContract(symbol)
}

/** Some vendors write the continuous contract with a trailing L: RBL for RB. */
export function productOfLetters(letters: string): string | null {
  return knownProduct(letters) ?? (letters.endsWith('L') ? knownProduct(letters.slice(0, -1)) : null)
}

function knownProduct(code: string | undefined): string | null {
  return code !== undefined && productByCode.has(code) ? code : null
}

function withTableSuffix(symbol: unknown): string {
  const text = upperText(symbol)
  const { stem, suffix } = splitSuffix(text)
  const exchange = normalizeFuturesExchange(suffix)
  return exchange === suffix ? text : `${stem}.${exchange}`
}
