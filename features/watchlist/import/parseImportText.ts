import { toTsFuturesCode } from '#market-data/reference/toTsCode.ts'
import { normalizeStockInfo } from '#packages/core/instruments/normalizeStockInfo.ts'
import { lettersAndDigits } from '#packages/core/instruments/spelling/lettersAndDigits.ts'
import { readWrittenCode, withoutGaps } from '#packages/core/instruments/spelling/readWrittenCode.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
import { FUTURES_PRODUCTS, productByMainSymbol } from '#packages/core/markets/futures/futuresProducts.ts'
import { MAX_IMPORT_STOCKS, MAX_IMPORT_TEXT_LENGTH, type ImportAssetId, type ImportMarketId } from './importTables.ts'
import { US_STOCK_NAMES } from './usStockNames.ts'

/**
 * White space, commas and semicolons, full-width ones too, and what a spreadsheet puts around a cell: quotes, also those
 * of ="600519".
 */
const SEPARATORS = /(?:=(?=")|[\s,;，；、"'])+/
const LAST_WORD = /[\s,;，；、][^\s,;，；、]*$/
/** A price or an amount such as 327,432.00, from another column of a pasted table. */
const FIGURES = /(?<![\w.,])[+\-−]?(?:\d{1,3}(?:,\d{3})+|\d+)\.\d+%?(?![\w.])/g
const CODE = /^[A-Z\d][A-Z\d./_&]{0,23}(?:\(T\+D\)(?:\.SGE)?)?$/
const BARE_CODE = /^[A-Z\d]+$/
/** As Zhengzhou writes its months. */
const SHORT_CONTRACT = /^[A-Z]{1,2}\d{3}$/

/** The markets of each tab. A code without a market has the first, or on the mainland the one that its digits tell. */
const MARKETS_OF_TAB: Record<ImportMarketId, (string | undefined)[]> = {
  cn: [undefined, 'SH', 'SZ', 'BJ', 'CSI'],
  hk: ['HK'],
  us: ['US'],
  futures: ['FUTURES'],
  global: ['FX'],
}
const INDEX_MARKETS: [RegExp, string][] = [
  [/^000\d{3}$/, 'SH'],
  [/^399\d{3}$/, 'SZ'],
  [/^899\d{3}$/, 'BJ'],
  [/^(93|H\d)\d{4}$/, 'CSI'],
]
const USUAL_ASSETS: Partial<Record<string, ImportAssetId>> = { FUTURES: 'futures', FX: 'forex' }
const QUOTE_CURRENCIES: Partial<Record<string, string>> = { crypto: 'USDC', commodity: 'USD' }

const TICKERS_BY_NAME = new Map(
  Object.entries(US_STOCK_NAMES)
    .toReversed()
    .flatMap(([ticker, names]) => names.map((name) => [name.toUpperCase(), ticker] as const)),
)

export interface ImportParseResult {
  /** In the order of their first appearance. Their `aliases` are further spellings for the catalogue to try. */
  stocks: StockInfo[]
  invalidTokens: string[]
  totalTokens: number
}

export function parseImportText(text: string, marketId: ImportMarketId, assetId: ImportAssetId): ImportParseResult {
  const tokens = withoutGaps(text).split(SEPARATORS).filter(Boolean)
  const stocks = new Map<string, StockInfo>()
  const invalidTokens: string[] = []
  for (const token of tokens) {
    if (stocks.size === MAX_IMPORT_STOCKS) break
    const stock = parseToken(token, marketId, assetId)
    if (!stock) invalidTokens.push(token)
    else if (!stocks.has(toQualifiedCode(stock))) stocks.set(toQualifiedCode(stock), stock)
  }
  return { stocks: [...stocks.values()], invalidTokens, totalTokens: tokens.length }
}

/**
 * Shortens a text that is too long: first by what can't be a code, such as the prices of a pasted table, then by its end.
 * A code that the limit would cut goes whole, since its first half may be another instrument's code. A text without any
 * code, such as a list of names, keeps its beginning.
 */
export function limitImportText(text: string): { text: string; isCut: boolean } {
  if (text.length <= MAX_IMPORT_TEXT_LENGTH) return { text, isCut: false }
  const codes = text.replace(FIGURES, ' ').split(SEPARATORS).filter(canBeCode).join(' ')
  if (!codes) return { text: text.slice(0, MAX_IMPORT_TEXT_LENGTH).replace(LAST_WORD, ''), isCut: true }
  if (codes.length <= MAX_IMPORT_TEXT_LENGTH) return { text: codes, isCut: false }
  return { text: codes.slice(0, codes.lastIndexOf(' ', MAX_IMPORT_TEXT_LENGTH)), isCut: true }
}

export function normalizeImportCode(given: string, market: string | undefined, assetType: string): string {
  const code = given.trim().toUpperCase().replaceAll('-', '/')
  if (market === 'HK' && /^\d{1,5}$/.test(code)) return code.padStart(5, '0')
  if (market !== 'FX' || !BARE_CODE.test(code)) return code
  if (assetType === 'forex') return code.replace(/^([A-Z]{3})([A-Z]{3})$/, '$1/$2')
  return QUOTE_CURRENCIES[assetType] ? `${code}/${QUOTE_CURRENCIES[assetType]}` : code
}

function parseToken(token: string, marketId: ImportMarketId, assetId: ImportAssetId): StockInfo | null {
  const ownMarkets = MARKETS_OF_TAB[marketId]
  const read = readWrittenCode(token)
  const written = read.code
  const market = read.market ?? (marketId === 'cn' && assetId === 'index' ? indexMarketOf(written) : ownMarkets[0])
  const type = read.type ?? (ownMarkets.includes(market) ? assetId : (USUAL_ASSETS[market ?? ''] ?? 'stock'))
  // Two exchanges have an AU9999, so a main contract that is written in full keeps its exchange.
  const main = productByMainSymbol.get(token.normalize('NFKC').toUpperCase())?.mainSymbol
  const code = normalizeImportCode(main ?? spell(written, market), market, type)
  if (!CODE.test(code)) return null
  // A code without a quote currency may be listed against another one, or under that very code.
  const isBare = market === 'FX' && type !== 'forex' && BARE_CODE.test(written)
  const aliases = isBare ? [...(type === 'crypto' ? [`${written}/USDT`] : []), written] : []
  // The catalogue knows which year's contract TA702 is.
  if (SHORT_CONTRACT.test(written)) aliases.push(written)
  const stock = normalizeStockInfo({ code, market, type, aliases }, { codeStyle: 'preserve' })
  // A word among mainland codes, such as a column's title, would pass for a US ticker.
  return stock && (market || ownMarkets.includes(stock.market)) ? stock : null
}

/** The digits of an index would tell another market than its own: 000001 is also a stock of Shenzhen. */
function indexMarketOf(code: string): string | undefined {
  return INDEX_MARKETS.find(([pattern]) => pattern.test(code))?.[1]
}

function canBeCode(token: string): boolean {
  const { code } = readWrittenCode(token)
  return CODE.test(code) || TICKERS_BY_NAME.has(code)
}

/** A futures product stands for its main contract, and a well-known US company's name for its ticker. */
function spell(code: string, market: string | undefined): string {
  if (market === 'FUTURES') {
    // AU(T+D) is the product AUTD, but S&P is not SP.
    const text = code.includes('&') ? code : lettersAndDigits(code)
    const product = FUTURES_PRODUCTS.find(({ productCode }) => lettersAndDigits(productCode) === text)
    return product?.mainSymbol ?? toTsFuturesCode(code) ?? code
  }
  return (market === 'US' && TICKERS_BY_NAME.get(code)) || code
}
