import {
  resolveMarketDataSource,
  type SourcedSymbol,
} from '#market-data/instruments/sources/resolveMarketDataSource.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { upperText } from '#packages/core/records/trimmedText.ts'

/** The boards of the reference data have codes such as 881101.TI, and no quotes. */
const BOARD_CODE = /\.TI$/i
const BOARD_TYPES = new Set(['sector', 'board', 'industry', 'concept'])

const SUFFIX_BY_MARKET: Record<string, string> = { SHFE: 'SHF', CZCE: 'ZCE', CFFEX: 'CFX' }

type Sources = Pick<SourcedSymbol, 'providerBindings' | 'quoteSource' | 'klineSource' | 'catalogSource'>

/** An instrument as the quote reads take it. It keeps its sources, so that `isHttpQuotable` judges it like its record. */
export interface Security extends Sources {
  instrumentId?: string | undefined
  symbol: string
  displaySymbol?: string | undefined
  market: string
  assetType?: string | undefined
  availabilityStatus?: string | undefined
}

export function toSecurity(stock: StockInfo, symbol = stock.code): Security {
  const { instrumentId, displaySymbol, market, type, availabilityStatus } = stock
  const { providerBindings, quoteSource, klineSource, catalogSource } = stock
  return {
    instrumentId,
    symbol,
    displaySymbol,
    market,
    assetType: type,
    availabilityStatus,
    providerBindings,
    quoteSource,
    klineSource,
    catalogSource,
  }
}

/** The one rule for which instruments are asked for over HTTP. It takes a `StockInfo` or a `Security`. */
export function isHttpQuotable(instrument: SourcedSymbol & { assetType?: string | undefined; kind?: string }): boolean {
  const code = instrument.symbol ?? instrument.code
  if (!code || !instrument.market || BOARD_CODE.test(code)) return false
  if (BOARD_TYPES.has(instrument.assetType ?? instrument.type ?? '') || BOARD_TYPES.has(instrument.kind ?? ''))
    return false
  return resolveMarketDataSource(instrument) !== 'unsupported'
}

/** Returns a key such as 600519.SH, RB2410.SHF or EUR/USD. */
export function quoteKeyForSecurity(security: Security): string {
  if (security.displaySymbol) return upperText(security.displaySymbol)
  const [symbol, market] = [upperText(security.symbol), upperText(security.market)]
  return symbol && market && !/[./:]/.test(symbol) ? `${symbol}.${SUFFIX_BY_MARKET[market] ?? market}` : symbol
}
