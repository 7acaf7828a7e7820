import type { FuturesExchange } from './futuresExchanges.ts'
import { FUTURES_ROWS, GOLD_EXCHANGE_ROWS, UNVERIFIED_PRODUCT_CODES, type ProductRow } from './productRows.ts'

/** These stand in place of the delivery month in the codes of continuous contracts. */
export const MAIN_CONTRACT_DIGITS = '9999'
export const INDEX_CONTRACT_DIGITS = '8888'

export interface FuturesProduct {
  productCode: string
  name: string
  exchange: FuturesExchange
  /** One lot is worth price × multiplier. */
  multiplier: number
  priceTick: number
  /** "HH:MM" in China time, possibly after midnight; null without a night session. */
  nightEnd: string | null
  /** This is set only when the night session does not start at the exchanges' usual time. */
  nightStart?: string
  mainSymbol: string
  indexSymbol: string | null
  realtimeVerified: boolean
}

const PICKER_ROWS = Object.entries(FUTURES_ROWS) as [FuturesExchange, ProductRow[]][]

export const PICKER_FUTURES_PRODUCTS: readonly FuturesProduct[] = PICKER_ROWS.flatMap(([exchange, rows]) =>
  rows.map((row) => ({
    ...readRow(row, exchange),
    mainSymbol: `${row[0]}${MAIN_CONTRACT_DIGITS}.${exchange}`,
    indexSymbol: `${row[0]}${INDEX_CONTRACT_DIGITS}.${exchange}`,
    realtimeVerified: !UNVERIFIED_PRODUCT_CODES.includes(row[0]),
  })),
)

export const FUTURES_PRODUCTS: readonly FuturesProduct[] = [
  ...PICKER_FUTURES_PRODUCTS,
  ...GOLD_EXCHANGE_ROWS.map(({ row, nightStart, mainSymbol }) => ({
    ...readRow(row, 'SGE'),
    nightStart,
    mainSymbol,
    indexSymbol: null,
    realtimeVerified: false,
  })),
]

// The keys of these three are upper case.
export const productByCode: ReadonlyMap<string, FuturesProduct> = new Map(
  FUTURES_PRODUCTS.map((product) => [product.productCode, product]),
)
export const productByMainSymbol: ReadonlyMap<string, FuturesProduct> = new Map(
  FUTURES_PRODUCTS.map((product) => [product.mainSymbol, product]),
)
export const FUTURES_PRODUCT_EXCHANGE_MAP: ReadonlyMap<string, FuturesExchange> = new Map(
  FUTURES_PRODUCTS.map((product) => [product.productCode, product.exchange]),
)

export const CFFEX_BOND_PRODUCTS: ReadonlySet<string> = new Set(['T', 'TF', 'TS', 'TL'])

/** A name that ends in a digit would run into the month: 沪深300 2603. */
export function contractNameOf({ name }: FuturesProduct, digits: string): string {
  return `${name}${/\d$/.test(name) ? ' ' : ''}${digits}`
}

function readRow([productCode, name, multiplier, priceTick, nightEnd]: ProductRow, exchange: FuturesExchange) {
  return { productCode, name, exchange, multiplier, priceTick, nightEnd }
}
