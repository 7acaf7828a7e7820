/*
 * Measures how fast the canonical key is made and found in a Map, against a plain template-string
 * key over the same records. The records are normalised once at the start, so both sides work on
 * finished ones.
 */
import { PICKER_FUTURES_PRODUCTS } from '#packages/core/markets/futures/futuresProducts.ts'
import { compareSpeed } from '#tools/testing/compareSpeed.ts'
import { canonicalSymbolKey } from './canonicalSymbolKey.ts'
import { normalizeStockInfo } from './normalizeStockInfo.ts'
import type { StockInfo } from './StockInfo.ts'

/**
 * Turns digits into letters to get distinct tickers: 125 becomes BCF.
 */
const letters = (n: number) => String(n).replace(/\d/g, (digit) => 'ABCDEFGHIJ'[Number(digit)]!)

/**
 * Record n takes shape n % 10, which mixes the paths through the key.
 */
const SHAPES: ((n: number) => object)[] = [
  (n) => ({ code: `${600_000 + n}`, market: 'SH' }),
  (n) => ({ code: `${300_000 + n}`, market: 'SZ' }),
  (n) => ({ code: `SSE.${510_000 + n}` }),
  (n) => ({ code: `${600_000 + n}`, instrumentId: `cn.stock.sse.${600_000 + n}` }),
  (n) => ({ code: `${10_000 + n}`, market: 'HK' }),
  (n) => ({ code: letters(n), market: 'US', kind: 'us-stock' }),
  (n) => ({ code: `${letters(n)}/USDT`, market: 'FX', type: 'crypto' }),
  (n) => ({ code: PICKER_FUTURES_PRODUCTS[n % PICKER_FUTURES_PRODUCTS.length]!.mainSymbol }),
  (n) => ({ code: `${n}`, market: 'JP' }),
  (n) => ({ code: `${930_000 + n}`, market: 'CSI', type: 'index' }),
]

/**
 * A shape that normalises to null would break the baseline, which destructures each record.
 */
const stocks = Array.from({ length: 10_000 }, (_, n) => normalizeStockInfo(SHAPES[n % SHAPES.length]!(n))!)

/**
 * The Map is built once per key function; the returned closure makes the keys again.
 */
function lookUpAll(keyOf: (stock: StockInfo) => string) {
  const byKey = new Map(stocks.map((stock) => [keyOf(stock), stock]))
  return () => stocks.reduce((found, stock) => found + Number(byKey.has(keyOf(stock))), 0)
}

await compareSpeed({
  name: 'canonicalSymbolKey of 10,000 records, looked up in a Map',
  goal: 8,
  subject: lookUpAll(canonicalSymbolKey),
  baseline: lookUpAll(({ code, market, type }) => `${code}.${market}|${type}`),
})
