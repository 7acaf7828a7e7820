import { dayOfDate } from '#packages/core/markets/zones/days.ts'
import { SimulatedMarket } from './SimulatedMarket.ts'

/** One instrument for each calendar. */
const SYMBOLS = ['600519.SH', '00700.HK', 'AAPL', 'ES1', '7203.JP', '005930.KR', 'BALQIND.IN', '2330.TW']
const YEAR = 2026
const NOW_MS = Date.UTC(YEAR + 1, 0, 1, 12)

/**
 * Returns the last close of 2026 of each, and on how many days it had traded by then. The prices of later years go on from
 * these closes.
 */
export function readExistingPrices(): Record<string, { close: number; days: number }> {
  const market = new SimulatedMarket()
  const catalogue = market.catalogueAt(NOW_MS)
  const read = (symbol: string) => {
    const instrument = catalogue.findBySymbol(symbol)!
    const { bars } = market.bars(instrument, { interval: '1d', limit: Infinity, nowMs: NOW_MS })
    const ofYears = bars.filter(({ startMs }) => instrument.schedule.dayOfDailyBar(startMs) < dayOfDate(YEAR + 1, 1, 1))
    return { close: ofYears.at(-1)!.close, days: ofYears.length }
  }
  return Object.fromEntries(SYMBOLS.map((symbol) => [symbol, read(symbol)]))
}
