import { notify } from '#app/kit/toast/notify.ts'
import { describeUnsupportedData } from '#market-data/facade/MarketDataError.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { resolveMarketDataSource } from './resolveMarketDataSource.ts'

/** Whether no provider has data for the instrument. Such a one must reach neither a chart nor a list. */
export function isInstrumentUnsupported(stock: StockInfo): boolean {
  const { instrumentId, market, code, type, availabilityStatus } = stock
  return resolveMarketDataSource({ instrumentId, market, code, type, availabilityStatus }) === 'unsupported'
}

export function warnUnsupportedInstrument(stock: StockInfo): void {
  notify.warning(describeUnsupportedData(stock))
}
