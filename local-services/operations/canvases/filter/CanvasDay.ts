import type { Steps } from '#local-services/market/days/MarketDays.ts'
import { MAINLAND } from '#local-services/market/days/MarketDays.ts'
import type { SimulatedMarket } from '#local-services/market/SimulatedMarket.ts'
import { Turns } from '#local-services/http/turns.ts'
import type { MarketAt, NumberField } from '#local-services/operations/agent/screener/fields/Field.ts'
import { lastOf } from '#local-services/operations/agent/screener/fields/Field.ts'
import type { Values } from '#local-services/operations/agent/screener/placesAmong.ts'
import { ScreenTable } from '#local-services/operations/agent/screener/ScreenTable.ts'
import type { StockDay } from '#local-services/operations/agent/screener/StockDay.ts'
import type { Verdicts } from './verdicts.ts'
import type { MarketField } from '#local-services/operations/canvases/catalogue/marketFields.ts'
import type { ConditionRhs, ConditionTimeframe } from '#packages/core/canvas/conditions.ts'
import type { InstrumentId } from '#packages/core/instruments/StockInfo.ts'
import type { Day } from '#packages/core/markets/zones/days.ts'
import { BEIJING_TIME_ZONE } from '#packages/core/markets/zones/marketTimeZone.ts'
import { instantOnDay, zonedDay } from '#packages/core/markets/zones/zoneOffset.ts'
import type { ReviewCanvasRun } from '#packages/core/canvas/ReviewCanvas.ts'
import { LruMap } from '#packages/core/records/LruMap.ts'

/** In minutes after midnight in Beijing. By then the day's money flows and lists are out too. */
const COMPLETE_AT = 19 * 60 + 30
const MAX_MARKET_FIGURES = 1000
const MAX_VERDICTS = 2000

/** Which value of a figure is meant: the day's own, its average with the day's included, or that of some bars ago. */
export interface Moment {
  mode: 'now' | Exclude<ConditionRhs['mode'], 'field'>
  bars: number
}

export const NOW: Moment = { mode: 'now', bars: 0 }

/** A number of the table of readings, with its parameters. */
export interface NumberAsked<Field = NumberField> {
  field: Field
  parameters: readonly number[]
}

/** One complete day of the A-shares. Nothing of it changes any more, so whatever was read once stays. */
export class CanvasDay {
  readonly atMs: number
  readonly table: ScreenTable
  /** What conditions have said of its stocks. */
  readonly verdicts = new LruMap<string, Verdicts>(MAX_VERDICTS)
  private readonly places: ReadonlyMap<InstrumentId, number>
  private readonly marketFigures = new LruMap<string, Promise<number>>(MAX_MARKET_FIGURES)

  constructor(
    readonly market: SimulatedMarket,
    readonly day: Day,
  ) {
    this.atMs = eveningOf(day)
    this.table = new ScreenTable(market, 'CN', day, this.atMs)
    this.places = new Map(this.table.stocks.map(({ instrument }, index) => [instrument.instrumentId, index]))
  }

  /** The stock's index in all lists of this day. Undefined for anything but a listed A-share. */
  placeOf(id: InstrumentId): number | undefined {
    return this.places.get(id)
  }

  /** By the index of the stock. */
  numbers(
    owner: string,
    { field, parameters }: NumberAsked,
    timeframe: ConditionTimeframe,
    moment = NOW,
  ): Promise<Values> {
    const key = ['canvas', field.id, ...parameters, timeframe, moment.mode, moment.bars].join(' ')
    const { prepare } = field
    return this.table.figures(
      owner,
      key,
      moment.mode === 'now'
        ? (stock) => readNow(stock, { field, parameters }, timeframe)
        : (stock) => readThen(stock, { field, parameters }, timeframe, moment),
      prepare && ((table) => prepare(table, moment.bars + 1)),
    )
  }

  /** NaN when the market has no such figure for the day. */
  marketNumber(owner: string, { field, parameters }: NumberAsked<MarketField>, moment = NOW): Promise<number> {
    const key = [field.id, ...parameters, moment.mode, moment.bars].join(' ')
    let value = this.marketFigures.get(key)
    if (!value) {
      value = new Turns(owner).run(readMarketAt(this, { field, parameters }, moment))
      this.marketFigures.set(key, value)
      value.catch(() => this.marketFigures.delete(key))
    }
    return value
  }
}

/** The newest day whose data is complete, and how the user's own day relates to it. */
export function completeDayAt(nowMs: number): { day: Day; session: ReviewCanvasRun['session'] } {
  const today = zonedDay(nowMs, BEIJING_TIME_ZONE)
  if (!MAINLAND.isTradingDay(today)) return { day: MAINLAND.previousTradingDay(today), session: 'closedDay' }
  if (nowMs >= eveningOf(today)) return { day: today, session: null }
  return { day: MAINLAND.previousTradingDay(today), session: 'prevClose' }
}

function eveningOf(day: Day): number {
  return instantOnDay(day, COMPLETE_AT, BEIJING_TIME_ZONE)
}

export function readNow(
  stock: StockDay,
  { field, parameters }: NumberAsked,
  timeframe: ConditionTimeframe,
): number | undefined {
  return timeframe === '1d'
    ? field.read(stock, parameters)
    : field.line && lastOf(field.line(stock.on(timeframe), parameters))
}

/** An average of 250 days reads the market's figures of each of them, so it pauses after each. */
function* readThen(
  stock: StockDay,
  { field, parameters }: NumberAsked,
  timeframe: ConditionTimeframe,
  { mode, bars }: Moment,
): Steps<number | undefined> {
  const count = mode === 'selfAvg' ? bars : bars + 1
  const line = field.line?.(stock.on(timeframe), parameters)
  // Oldest first. Those from before the listing are missing.
  const values: number[] = []
  for (let back = count - 1; back >= 0; back--) {
    if (line) values.push(line[line.length - 1 - back] ?? NaN)
    else values.push((yield* readEarlier(stock, { field, parameters }, back)) ?? NaN)
    if (mode === 'selfAgo') break
  }
  return mode === 'selfAvg' ? average(values) : values[0]
}

function* readEarlier(stock: StockDay, { field, parameters }: NumberAsked, back: number): Steps<number | undefined> {
  const then = back === 0 ? stock : stock.earlier(back)
  if (!then) return undefined
  // The bars of a suspended share lie further back than the days that were prepared for the whole market.
  if (field.prepare) yield* field.prepare(then, 1)
  yield
  return field.read(then, parameters)
}

function* readMarketAt(
  { market, day, atMs }: MarketAt,
  { field, parameters }: NumberAsked<MarketField>,
  { mode, bars }: Moment,
): Steps<number> {
  const values: number[] = []
  let at = day
  const count = mode === 'selfAvg' ? bars : bars + 1
  for (let back = 0; back < count; back++, at = MAINLAND.previousTradingDay(at)) {
    if (mode === 'selfAgo' && back < bars) continue
    values.push(
      (yield* field.read({ market, day: at, atMs: atMs - eveningOf(day) + eveningOf(at) }, parameters)) ?? NaN,
    )
  }
  return average(values)
}

/** Missing when any of the values is. */
function average(values: readonly number[]): number {
  return values.reduce((sum, value) => sum + value, 0) / values.length
}
