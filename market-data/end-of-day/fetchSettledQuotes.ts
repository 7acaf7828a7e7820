import { fetchCandlesFirstPage } from '#market-data/facade/candleReads.ts'
import { fetchQuoteSnapshotsV3 } from '#market-data/quotes/fetchQuoteSnapshotsV3.ts'
import { HttpError } from '#packages/core/http/HttpError.ts'
import { toCnStockInstrumentId } from '#packages/core/instruments/instrumentId.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
import { createAbortError, unlessAborted } from '#packages/core/lifetime/abort.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { tradingScheduleOf } from '#packages/core/markets/sessions/TradingSchedule.ts'
import { cutCandlesAtTradeDate, dailyBarDate, latestSettledTradeDate } from '#packages/core/markets/settledDays.ts'
import { dayOfDateKey } from '#packages/core/markets/zones/days.ts'
import {
  chinaClockParts,
  compactTradeDate,
  dashedTradeDate,
  tradeDateKeyOfTime,
} from '#packages/core/markets/zones/tradeDates.ts'
import { inChunks } from '#packages/core/records/inChunks.ts'
import { fieldsOf, listOf } from '#packages/core/records/readFields.ts'
import { lowerText } from '#packages/core/records/trimmedText.ts'
import { reviewMarketOfInstrument } from '#packages/core/review/reviewMarkets.ts'
import { DATA_ROUTES } from '#packages/core/wire/dataRoutes.ts'
import type { DailyClose } from '#packages/core/wire/marketBoards.ts'
import { postDataKlineJson } from '#services/data/dataKlineClient.ts'
import { REVIEW_CACHE_TTL_MS } from './reviewCache.ts'
import { enqueueReviewRequest } from './reviewRequestQueue.ts'

const TRADING_TTL_MS = 60_000
const FAILURE_TTL_MS = 30_000
const BULK_TIMEOUT_MS = 12_000
/** The day itself, the one before, and the running one, which is cut off. */
const CANDLES = 3
const MAX_CLOSES_PER_REQUEST = 500
const CLOSES_PAUSE_MS = 10 * 60_000
/** The call auction ends then, and the day's quotes begin to move. */
const AUCTION_END_MINUTE = 9 * 60 + 25
const VISIBLE_STATES = ['ready', 'stale_visible']
const KINDS_WITH_CLOSES = /^cn\.(stock|etf|fund|index)\./

/** The last price of an instrument on a closed trading day. */
export interface SettledQuote {
  price: number
  /** In percent. Absent when the close before isn't known. */
  changePercent?: number
  /** The day of the price, YYYYMMDD. It may lie before the day that was asked for. */
  tradeDateKey: string
}

type Settled = SettledQuote | undefined
type Instrument = Pick<StockInfo, 'code' | 'market'> & Partial<StockInfo>

interface Entry {
  result: Promise<Settled>
  expiresAt: number
}

interface Wanted {
  key: string
  code: string
  instrument: Instrument
}

interface SettledOptions {
  settledTradeDate?: string
  signal?: AbortSignal
  /** Gets each quote as soon as it is known, since a market that answers slowly holds up the whole result. */
  onQuote?: (code: string, quote: SettledQuote) => void
}

/** What one call asks for. */
interface Asked {
  tradeDate: string
  ttlMs: number
  /** The service has the closes of a day once nothing moves them any more. */
  hasCloses: boolean
}

const entries = new Map<string, Entry>()
let closesPausedUntil = 0
onStartFresh(() => {
  entries.clear()
  closesPausedUntil = 0
})

/**
 * The settled prices of any list of instruments, by their qualified codes. The cheapest sources go first: one request for
 * all quotes, then the daily closes, and only what is still missing is read one by one. An abort ends the waiting, and
 * what the reads find is kept all the same. Rejects when nothing was found.
 */
export async function fetchSettledQuotes(
  instruments: readonly Instrument[],
  { settledTradeDate = latestSettledTradeDate(), signal, onQuote }: SettledOptions = {},
): Promise<Map<string, SettledQuote>> {
  if (instruments.length === 0) return new Map()
  if (signal?.aborted) throw createAbortError('settled quotes aborted')
  const tell = (code: string, quote: Settled) => quote && !signal?.aborted && onQuote?.(code, quote)
  return unlessAborted(resolveAll(instruments, settledTradeDate, tell), signal)
}

async function resolveAll(
  instruments: readonly Instrument[],
  tradeDate: string,
  tell: (code: string, quote: Settled) => void,
): Promise<Map<string, SettledQuote>> {
  const nowMs = Date.now()
  const isToday = compactTradeDate(tradeDate) === tradeDateKeyOfTime(nowMs)
  const { hour, minute } = chinaClockParts(nowMs)
  const asked: Asked = {
    tradeDate,
    ttlMs: isToday ? TRADING_TTL_MS : REVIEW_CACHE_TTL_MS,
    hasCloses: !isToday || hour * 60 + minute < AUCTION_END_MINUTE,
  }
  const byCode = new Map(instruments.map((instrument) => [toQualifiedCode(instrument), instrument]))
  const wanted = Array.from(byCode, ([code, instrument]): Wanted => {
    return { key: `review:settled-quote:${tradeDate}:${code}`, code, instrument }
  })
  resolveTogether(
    wanted.filter(({ key }) => (entries.get(key)?.expiresAt ?? 0) <= nowMs),
    asked,
  )
  const results = await Promise.all(
    wanted.map(async (one) => {
      const quote = await readOne(one, asked)
      tell(one.code, quote)
      return quote
    }),
  )
  const quotes = new Map(wanted.flatMap(({ code }, index) => (results[index] ? [[code, results[index]] as const] : [])))
  if (quotes.size > 0) return quotes
  for (const { key } of wanted) entries.delete(key)
  throw new Error('settled quotes empty')
}

/** Starts one resolution for many, which all of them wait for. Those that it doesn't find are then read one by one. */
function resolveTogether(batch: readonly Wanted[], asked: Asked): void {
  if (batch.length === 0) return
  const found = readInBulk(batch, asked).catch(() => new Map<string, SettledQuote>())
  for (const one of batch) {
    const entry: Entry = {
      expiresAt: Infinity,
      result: found.then((quotes) => {
        const quote = quotes.get(one.key)
        if (!quote) return readCandles(one, asked, entry)
        entry.expiresAt = Date.now() + asked.ttlMs
        return quote
      }),
    }
    entries.set(one.key, entry)
  }
}

function readOne(one: Wanted, asked: Asked): Promise<Settled> {
  const known = entries.get(one.key)
  if (known && known.expiresAt > Date.now()) return known.result
  resolveTogether([one], asked)
  return entries.get(one.key)!.result
}

async function readInBulk(
  batch: readonly Wanted[],
  { tradeDate, hasCloses }: Asked,
): Promise<Map<string, SettledQuote>> {
  const identified = batch.flatMap(({ key, instrument }) => {
    const id = lowerText(instrument.instrumentId) || mainlandIdOf(instrument)
    return id ? [[id, key] as const] : []
  })
  const found = new Map<string, SettledQuote>()
  const keep = (quotes: Map<string, SettledQuote>) => {
    for (const [id, key] of identified) if (quotes.has(id) && !found.has(key)) found.set(key, quotes.get(id)!)
  }
  const stocks = identified.flatMap(([id]) => (id.startsWith('cn.stock.') ? id : []))
  if (stocks.length > 0 && compactTradeDate(tradeDate)) keep(await readSnapshots(stocks, compactTradeDate(tradeDate)))
  const missing = identified.flatMap(([id, key]) => (!found.has(key) && KINDS_WITH_CLOSES.test(id) ? id : []))
  if (hasCloses && missing.length > 0) keep(await readDailyCloses(missing, tradeDate))
  return found
}

/** Holdings that were read from a screenshot have only a code. */
function mainlandIdOf({ code, market, type }: Instrument): string | null | undefined {
  const stockId = toCnStockInstrumentId(code, market)
  return type === 'etf' ? stockId?.replace('stock', 'etf') : type === 'stock' ? stockId : null
}

async function readSnapshots(ids: readonly string[], tradeDateKey: string): Promise<Map<string, SettledQuote>> {
  const reply = await fetchQuoteSnapshotsV3(ids, AbortSignal.timeout(BULK_TIMEOUT_MS)).catch(() => undefined)
  const quotes = new Map<string, SettledQuote>()
  for (const { instrumentId, state, last, previousClose, asOfMs } of reply?.quotes ?? []) {
    const isOfDay = isPositive(asOfMs) && tradeDateKeyOfTime(asOfMs) === tradeDateKey
    if (!VISIBLE_STATES.includes(state) || !isPositive(last) || !isOfDay) continue
    quotes.set(lowerText(instrumentId), { price: last, ...changeFrom(previousClose, last), tradeDateKey })
  }
  return quotes
}

/** The first request that fails ends it with what was found. A service that has no such route is left alone for a while. */
async function readDailyCloses(ids: readonly string[], tradeDate: string): Promise<Map<string, SettledQuote>> {
  const quotes = new Map<string, SettledQuote>()
  if (Date.now() < closesPausedUntil) return quotes
  try {
    for (const instrumentIds of inChunks(ids, MAX_CLOSES_PER_REQUEST)) {
      const body = { tradeDate: dashedTradeDate(tradeDate), instrumentIds }
      const reply = await postDataKlineJson(DATA_ROUTES.dailyCloses, body, AbortSignal.timeout(BULK_TIMEOUT_MS))
      for (const item of listOf(fieldsOf(reply)['items']) as DailyClose[]) {
        const { instrumentId, state, close, changePercent, barDate } = item
        const tradeDateKey = compactTradeDate(barDate ?? '')
        if (state === 'missing' || !isPositive(close) || !tradeDateKey) continue
        const change = isFiniteNumber(changePercent) ? { changePercent } : {}
        quotes.set(lowerText(instrumentId), { price: close, ...change, tradeDateKey })
      }
    }
  } catch (error) {
    if (error instanceof HttpError && [404, 501].includes(error.status))
      closesPausedUntil = Date.now() + CLOSES_PAUSE_MS
  }
  return quotes
}

async function readCandles({ instrument }: Wanted, { tradeDate, ttlMs }: Asked, entry: Entry): Promise<Settled> {
  const finalDate = finalDateOf(instrument, tradeDate)
  const endMs = tradingScheduleOf(instrument).dailyBarTime(dayOfDateKey(finalDate) + 1)
  const range = { countBack: CANDLES, ...(endMs < Date.now() && { to: endMs }) }
  // The record of a holding doesn't tell whether there are adjusted prices.
  const stock = { ...instrument, adjustmentSupported: true } as StockInfo
  const read = async (adjust: 'none' | 'qfq') => {
    const { candles } = await fetchCandlesFirstPage(stock, '1d', undefined, { ...range, adjust })
    return cutCandlesAtTradeDate(instrument, candles, finalDate)
  }
  try {
    const [settled, adjusted] = await enqueueReviewRequest(() => Promise.all([read('none'), read('qfq')]))
    // A market that is behind the trade date will have its own close of that day within hours.
    entry.expiresAt = Date.now() + (finalDate < dashedTradeDate(tradeDate) ? TRADING_TTL_MS : ttlMs)
    const last = settled.at(-1)
    if (!last) return undefined
    // On an ex-dividend day, quotes measure the change from the close before less the payout. The adjusted bars have
    // that close, until a later payout lowers them all.
    const before = (adjusted.at(-1)?.close === last.close ? adjusted : settled).at(-2)
    return {
      price: last.close,
      ...changeFrom(before?.close, last.close),
      tradeDateKey: compactTradeDate(dailyBarDate(instrument, last.time)),
    }
  } catch {
    entry.expiresAt = Date.now() + FAILURE_TTL_MS
    return undefined
  }
}

/**
 * The latest day up to the trade date whose prices are final in the instrument's own market. Trade dates of the mainland
 * hold as they are, since the last price of a day stands there hours before all its figures do.
 */
function finalDateOf({ market }: Instrument, tradeDate: string): string {
  const own = reviewMarketOfInstrument(market)
  const asked = dashedTradeDate(tradeDate)
  const settled = own === 'CN' ? asked : latestSettledTradeDate(Date.now(), own)
  return settled < asked ? settled : asked
}

function changeFrom(before: number | null | undefined, price: number): Pick<SettledQuote, 'changePercent'> {
  return isPositive(before) ? { changePercent: ((price - before) / before) * 100 } : {}
}

function isPositive(value: unknown): value is number {
  return isFiniteNumber(value) && value > 0
}
