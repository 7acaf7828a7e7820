import { Turns } from '#local-services/http/turns.ts'
import { statusOn, type Instrument } from '#local-services/market/catalogue/Instrument.ts'
import type { Steps } from '#local-services/market/days/MarketDays.ts'
import type { SimulatedMarket } from '#local-services/market/SimulatedMarket.ts'
import type { Day } from '#packages/core/markets/zones/days.ts'
import { LruMap } from '#packages/core/records/LruMap.ts'
import type { ScreenMarket } from '#packages/core/screen/ScreenSpec.ts'
import { usualParameters, type NumberField } from './fields/Field.ts'
import { placesAmong, type Values } from './placesAmong.ts'
import { StockDay } from './StockDay.ts'

const MAX_UNIVERSES = 20

const ASSET_CLASSES: Record<ScreenMarket, string> = { CN: 'cn-stock', HK: 'hk-stock', US: 'us-stock' }

/** Conditions may have any parameters, so nobody can count the figures that are asked for in a day. */
const MAX_FIGURES = 1000

export type StockGroup = 'market' | 'industry' | 'concept'

const GROUP_NAMES: Record<StockGroup, (instrument: Instrument) => readonly string[]> = {
  market: () => [''],
  industry: ({ industry }) => (industry ? [industry] : []),
  concept: ({ concepts = [] }) => concepts,
}

/** A figure that takes long to read pauses by itself. */
type ReadFigure = (stock: StockDay) => number | undefined | Steps<number | undefined>

/** All stocks of a market at one moment. Each field that is asked for becomes a column, which later screens find ready. */
export class ScreenTable {
  /** In the order of their codes. */
  readonly stocks: readonly StockDay[]
  /** The indexes of eligible stocks, by the settings that choose them. */
  readonly universes = new LruMap<string, readonly number[]>(MAX_UNIVERSES)
  private readonly read = new LruMap<string, Promise<Values>>(MAX_FIGURES)
  private readonly ranks = new LruMap<string, Values>(MAX_FIGURES)
  private readonly groups = new Map<StockGroup, Map<string, number[]>>()

  constructor(
    readonly market: SimulatedMarket,
    readonly kind: ScreenMarket,
    readonly day: Day,
    readonly atMs: number,
  ) {
    this.stocks = market
      .catalogueAt(atMs)
      .ofClass(ASSET_CLASSES[kind])
      .filter((instrument) => instrument.listedDay <= day && statusOn(instrument, day) !== 'inactive')
      .toSorted((a, b) => (a.displaySymbol < b.displaySymbol ? -1 : 1))
      .map((instrument) => new StockDay(market, instrument, day, atMs))
  }

  /**
   * Reads a figure of each stock, once for each key. It goes on when the first who has asked leaves, since others may be
   * waiting for it by then, but takes the turns of the account that has asked first.
   */
  figures(owner: string, key: string, read: ReadFigure, prepare?: (table: this) => Steps<unknown>): Promise<Values> {
    let values = this.read.get(key)
    if (!values) {
      values = this.readAll(owner, read, prepare)
      this.read.set(key, values)
      values.catch(() => this.read.delete(key))
    }
    return values
  }

  column(owner: string, field: NumberField): Promise<Values> {
    const parameters = usualParameters(field)
    return this.figures(
      owner,
      field.id,
      (stock) => field.read(stock, parameters),
      field.prepare && ((table) => field.prepare!(table, 1)),
    )
  }

  /** From 0 for the lowest of the market or of the stock's industry to 100 for the highest. Equals share a place. */
  async rank(owner: string, field: NumberField, within: StockGroup): Promise<Values> {
    const key = `${field.id} ${within}`
    const known = this.ranks.get(key)
    if (known) return known
    const places = placesAmong(await this.column(owner, field), this.groupsBy(within), 'percent')
    this.ranks.set(key, places)
    return places
  }

  /** The indexes of the stocks that belong together. A stock of no industry is in no group. */
  groupsBy(within: StockGroup): Iterable<readonly number[]> {
    let groups = this.groups.get(within)
    if (!groups) {
      groups = new Map<string, number[]>()
      for (const [index, { instrument }] of this.stocks.entries()) {
        for (const name of GROUP_NAMES[within](instrument)) {
          const members = groups.get(name)
          if (members) members.push(index)
          else groups.set(name, [index])
        }
      }
      this.groups.set(within, groups)
    }
    return groups.values()
  }

  private async readAll(
    owner: string,
    read: ReadFigure,
    prepare: ((table: this) => Steps<unknown>) | undefined,
  ): Promise<Values> {
    const turns = new Turns(owner)
    if (prepare) await turns.run(prepare(this))
    const values = new Float64Array(this.stocks.length)
    for (const [index, stock] of this.stocks.entries()) {
      const value = read(stock)
      values[index] = finite(typeof value === 'object' ? await turns.run(value) : value)
      if (turns.isOver) await turns.next()
    }
    return values
  }
}

function finite(value: number | undefined): number {
  return Number.isFinite(value) ? value! : NaN
}
