// What a field of the table is: a row that says what a figure is called, and how it is read for a stock and a day.
import type { Steps } from '#local-services/market/days/MarketDays.ts'
import type { SimulatedMarket } from '#local-services/market/SimulatedMarket.ts'
import { sameText, text, type Texts } from '#local-services/operations/api/languages.ts'
import type { Day } from '#packages/core/markets/zones/days.ts'
import { HUNDRED_MILLIONS } from '#packages/core/numbers/magnitudes.ts'
import type { ScreenMarket } from '#packages/core/screen/ScreenSpec.ts'
import type { StockBars } from '#local-services/operations/agent/screener/StockBars.ts'
import type { StockDay } from '#local-services/operations/agent/screener/StockDay.ts'

/** Where a field stands in a list of all of them. */
export type FieldPlace =
  | 'price'
  | 'limits'
  | 'volume'
  | 'flow'
  | 'dragonTiger'
  | 'average'
  | 'momentum'
  | 'band'
  | 'value'
  | 'company'
  | 'dates'
  | 'auction'

interface FieldFacts {
  id: string
  label: Texts
  place: FieldPlace
  /** Other words for it in any language, separated by "|". */
  aliases?: string
  unit?: Texts
  note?: Texts
  /** All unless given. */
  markets?: readonly ScreenMarket[]
}

/** A number that the user may set, such as the period of an average. */
export interface FieldParameter {
  label: Texts
  usual: number
  min: number
  max: number
}

/** What is known about a market when its stocks are read. */
export interface MarketAt {
  market: SimulatedMarket
  day: Day
  atMs: number
}

/** A number, or in percent. A stock without a value never matches. */
export interface NumberField extends FieldFacts {
  kind: 'number' | 'percent'
  parameters?: readonly FieldParameter[]
  read: (stock: StockDay, parameters: readonly number[]) => number | undefined
  /** Its values bar by bar, the newest last. Only a field of the chart has them, and so any timeframe. */
  line?: (bars: StockBars, parameters: readonly number[]) => ArrayLike<number>
  /** Long work that `read` needs for so many days up to the stock's own, and that is then remembered. */
  prepare?: (at: MarketAt, days: number) => Steps<unknown>
  /** In the currency of the stock, so that it can be compared with its price. */
  isPrice?: boolean
  /** Whole numbers, which can be equal. */
  isCount?: boolean
  /** The screener offers a field with a parameter once for each of these. The label has `{n}` in the place of the value. */
  screened?: { prefix: string; values: readonly number[]; label: Texts }
}

/** One of a few names, or several of them. */
export interface NameField extends FieldFacts {
  kind: 'category'
  isMany?: boolean
  read: (stock: StockDay) => readonly string[]
}

/** One of a few states that the row names. */
export interface StateField extends FieldFacts {
  kind: 'state'
  states: Record<string, Texts>
  read: (stock: StockDay) => string | undefined
}

export interface FlagField extends FieldFacts {
  kind: 'flag'
  read: (stock: StockDay) => boolean | undefined
}

/** A text in which words can be looked for. */
export interface TextField extends FieldFacts {
  kind: 'text'
  read: (stock: StockDay) => string
}

/** Something that happens on some days. */
export interface EventField extends FieldFacts {
  kind: 'event'
  /** Whether it is known before it happens. */
  isAnnounced?: boolean
  /** Whether it was on one of so many trading days up to the stock's day, or will be on one of so many after it. */
  happens: (stock: StockDay, days: number, side: 'past' | 'next') => boolean
  /** As with a number. */
  prepare?: (at: MarketAt, days: number) => Steps<unknown>
}

export type StockField = NumberField | NameField | StateField | FlagField | TextField | EventField

export const percent = (part: number, whole: number) => (whole ? (100 * part) / whole : undefined)

export const YI = 1e8
export const HUNDRED_MILLION = text('亿', '億', HUNDRED_MILLIONS, '億', '억')
export const PERCENT = sameText('%')
export const MAINLAND = ['CN'] as const

export const PERIOD = text('周期', '週期', 'Period', '期間', '기간')

export function usualParameters({ parameters = [] }: NumberField): number[] {
  return parameters.map(({ usual }) => usual)
}

/** For a field that is a line of the chart: its value today is that of the newest daily bar. */
export function readLine(line: NonNullable<NumberField['line']>): Pick<NumberField, 'line' | 'read'> {
  return { line, read: (stock, parameters) => lastOf(line(stock.on('1d'), parameters)) }
}

/** Undefined while the line hasn't begun. */
export function lastOf(line: ArrayLike<number>): number | undefined {
  const value = line[line.length - 1]
  return Number.isFinite(value) ? value : undefined
}
