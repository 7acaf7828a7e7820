import { Turns } from '#local-services/http/turns.ts'
import { statusOn } from '#local-services/market/catalogue/Instrument.ts'
import type { SimulatedMarket } from '#local-services/market/SimulatedMarket.ts'
import type { Day } from '#packages/core/markets/zones/days.ts'
import { LruMap } from '#packages/core/records/LruMap.ts'
import type { ScreenMarket } from '#packages/core/screen/ScreenSpec.ts'
import { usualParameters, type NumberField } from './fields/Field.ts'
import { StockDay } from './StockDay.ts'

const MAX_UNIVERSES = 20

const ASSET_CLASSES: Record<ScreenMarket, string> = { CN: 'cn-stock', HK: 'hk-stock', US: 'us-stock' }

/** By the index of the stock. A figure that is missing is NaN. */
type Values = Float64Array

/** All stocks of a market at one moment. Each field that is asked for becomes a column, which later screens find ready. */
export class ScreenTable {
  /** In the order of their codes. */
  readonly stocks: readonly StockDay[]
  /** The indexes of eligible stocks, by the settings that choose them. */
  readonly universes = new LruMap<string, readonly number[]>(MAX_UNIVERSES)
  private readonly columns = new Map<string, Promise<Values>>()
  private readonly ranks = new Map<string, Promise<Values>>()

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

  /** It goes on when the first who has asked leaves, since others may be waiting for it by then. */
  column(field: NumberField): Promise<Values> {
    return keep(this.columns, field.id, async () => {
      const turns = new Turns()
      if (field.prepare) await turns.run(field.prepare(this))
      const parameters = usualParameters(field)
      return Float64Array.from(await turns.map(this.stocks, (stock) => finite(field.read(stock, parameters))))
    })
  }

  /** From 0 for the lowest of the market or of the stock's industry to 100 for the highest. Equals share a place. */
  rank(field: NumberField, within: 'industry' | 'market'): Promise<Values> {
    return keep(this.ranks, `${field.id} ${within}`, async () => {
      const values = await this.column(field)
      const groups = new Map<string, number[]>()
      for (const [index, { instrument }] of this.stocks.entries()) {
        const group = within === 'market' ? '' : instrument.industry
        // A stock of no industry has no place in one.
        if (group === undefined) continue
        const members = groups.get(group)
        if (members) members.push(index)
        else groups.set(group, [index])
      }
      const places = new Float64Array(values.length).fill(NaN)
      for (const members of groups.values()) {
        const known = members.filter((index) => !Number.isNaN(values[index]))
        const sorted = known.map((index) => values[index]!).toSorted((a, b) => a - b)
        const firstPlace = new Map<number, number>()
        for (const [place, value] of sorted.entries()) if (!firstPlace.has(value)) firstPlace.set(value, place)
        const last = Math.max(1, sorted.length - 1)
        for (const index of known) places[index] = (100 * firstPlace.get(values[index]!)!) / last
      }
      return places
    })
  }
}

function keep(known: Map<string, Promise<Values>>, key: string, read: () => Promise<Values>): Promise<Values> {
  let values = known.get(key)
  if (!values) {
    values = read()
    known.set(key, values)
    values.catch(() => known.delete(key))
  }
  return values
}

function finite(value: number | undefined): number {
  return Number.isFinite(value) ? value! : NaN
}
