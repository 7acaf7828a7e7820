import { fetchSettledQuotes, type SettledQuote } from '#market-data/end-of-day/fetchSettledQuotes.ts'
import { instrumentPriceDecimals } from '#packages/core/instruments/prices/instrumentPriceDecimals.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { splitSuffix } from '#packages/core/markets/codes/splitSuffix.ts'
import { tradingScheduleOf } from '#packages/core/markets/sessions/TradingSchedule.ts'
import { dayOfDateKey } from '#packages/core/markets/zones/days.ts'
import { compactTradeDate } from '#packages/core/markets/zones/tradeDates.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { roundTo } from '#packages/core/math/roundTo.ts'
import { isHoldingDaySymbol, type HoldingDayAbsentItem } from '#packages/core/review/records/HoldingDay.ts'
import { toReviewInstrument } from '#state/review/model/model.ts'
import type { HoldingDaySell } from './applyHoldingDayImport.ts'

type Absent = Pick<HoldingDayAbsentItem, 'symbol' | 'name'>

const log = createLogger('Holdings')

/**
 * The prices at which positions count as sold: what the user has said, the close of the day, the latest close, and at
 * last the price that the last screenshot showed. `missing` are those without any.
 */
export async function priceAbsentSells<Item extends Absent>(
  day: string,
  items: readonly Item[],
  lastShotPrices: ReadonlyMap<string, number>,
  typedPrices: ReadonlyMap<string, number> = new Map(),
  now = Date.now(),
): Promise<{ orders: HoldingDaySell[]; missing: Item[] }> {
  const listed = items.filter(({ symbol }) => isHoldingDaySymbol(symbol))
  const context = isTradingOn(day, now) ? compactTradeDate(day) : null
  const instrumentsOf = (wanted: readonly Item[]) =>
    wanted.map(({ symbol, name }) => toReviewInstrument(symbol, name, splitSuffix(symbol).suffix))
  const untyped = listed.filter(({ symbol }) => !isPrice(typedPrices.get(symbol)))
  const ofDay = await fetchAbsentPrices(instrumentsOf(untyped), day, context)
  const latest = await fetchAbsentPrices(
    instrumentsOf(untyped.filter(({ symbol }) => !ofDay.has(symbol))),
    undefined,
    context,
  )
  const orders: HoldingDaySell[] = []
  const missing: Item[] = []
  for (const item of listed) {
    const { symbol, name } = item
    const price = [typedPrices, ofDay, latest, lastShotPrices].map((prices) => prices.get(symbol)).find(isPrice)
    if (price) orders.push({ symbol, name, price })
    else missing.push(item)
  }
  return { orders, missing }
}

/** By code. While the day `context` still trades, its quotes give the close of the day before. */
export async function fetchAbsentPrices(
  instruments: readonly StockInfo[],
  settledTradeDate: string | undefined,
  context: string | null,
): Promise<ReadonlyMap<string, number>> {
  if (instruments.length === 0) return new Map()
  const quotes = await fetchSettledQuotes(instruments, settledTradeDate ? { settledTradeDate } : {}).catch(
    (failure) => {
      log.debug('The prices of sold positions could not be read.', failure)
      return new Map<string, SettledQuote>()
    },
  )
  return new Map(
    instruments.flatMap((instrument) => {
      const quote = quotes.get(toQualifiedCode(instrument))
      const price = quote && (quote.tradeDateKey === context ? previousCloseOf(quote, instrument) : quote.price)
      return isPrice(price) ? [[instrument.code, price] as const] : []
    }),
  )
}

/** From the opening to the close. The last price of the day stands from then on, hours before all its figures are final. */
function isTradingOn(day: string, now: number): boolean {
  const windows = tradingScheduleOf({ market: 'SH', type: 'stock' }).windowsOf(dayOfDateKey(day))
  const [first, last] = [windows[0], windows.at(-1)]
  return first !== undefined && last !== undefined && first.startMs <= now && now < last.endMs
}

/** A price that was worked out from a percentage has endless decimals, which no ledger accepts. */
function previousCloseOf({ price, changePercent }: SettledQuote, { market, code }: StockInfo): number | undefined {
  if (!isFiniteNumber(changePercent) || changePercent <= -100) return undefined
  return roundTo(price / (1 + changePercent / 100), instrumentPriceDecimals(price, market, code))
}

function isPrice(price: number | undefined): price is number {
  return isFiniteNumber(price) && price > 0
}
