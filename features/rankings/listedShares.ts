// The lists name a mainland share by its ts code, such as 600519.SH.
import { catalogInstrumentToStockInfo } from '#market-data/instruments/catalogInstrumentToStockInfo.ts'
import { fetchInstrumentBindings } from '#market-data/instruments/resolveInstrument.ts'
import { resolveAndOpenStock } from '#market-data/instruments/resolveAndOpenStock.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'

/** A question need not wait longer for its instrument. */
const LOOKUP_TIMEOUT_MS = 1500

/** Enough to find the name in the reader's language. */
export function listedShareOf(tsCode: string, name = ''): StockInfo {
  const [code = '', market = 'SH'] = tsCode.split('.')
  return { code, market: market as StockInfo['market'], type: 'stock', name }
}

export function openListedShare(tsCode: string): void {
  resolveAndOpenStock({ displaySymbol: tsCode, market: listedShareOf(tsCode).market })
}

/** The whole record, which the catalogue has. Undefined when it doesn't answer in time. */
export async function resolveListedShare(tsCode: string): Promise<StockInfo | undefined> {
  const { market } = listedShareOf(tsCode)
  const row = await fetchInstrumentBindings(
    { displaySymbol: tsCode, market },
    AbortSignal.timeout(LOOKUP_TIMEOUT_MS),
  ).catch(() => undefined)
  return (row && catalogInstrumentToStockInfo(row)) || undefined
}
