/*
 * Decides which stocks of a `ScreenTable` meet a tree of conditions. `matchUniverse` gives the
 * indexes of the stocks to search among and keeps them on the table, while `matchNode` walks the
 * tree and returns one verdict for each stock of the whole table. Both speak of stocks by their
 * index in `table.stocks`, so a caller can combine them. Leaves read whole columns or ranks from
 * the table, and groups merge the verdicts of their members stock by stock.
 */
import { nameOf } from '#local-services/data/catalogue/toCatalogInstrument.ts'
import { boardOf } from '#local-services/data/reference/shares/listings.ts'
import { Turns } from '#local-services/http/turns.ts'
import { isSpecialTreatment } from '#packages/core/markets/priceLimits.ts'
import { roundedPercentFor } from '#packages/core/numbers/decimals.ts'
import {
  isScreenLeaf,
  type Comparison,
  type ScreenLeaf,
  type ScreenNode,
  type ScreenUniverse,
} from '#packages/core/screen/ScreenSpec.ts'
import { findField } from './fields/fields.ts'
import type { ScreenTable } from './ScreenTable.ts'
import type { StockDay } from './StockDay.ts'

/** What a condition says of each stock of a table, by its index. They rise, so a group takes the lowest or the highest. */
export type Verdicts = Uint8Array
/** The stock has no value for the condition, and so never matches. */
export const UNKNOWN = 0
const FAILS = 1
export const HOLDS = 2

const COMPARE: Record<Comparison, (value: number, bound: number) => boolean> = {
  '>=': (value, bound) => value >= bound,
  '>': (value, bound) => value > bound,
  '<=': (value, bound) => value <= bound,
  '<': (value, bound) => value < bound,
  '=': (value, bound) => value === bound,
  '!=': (value, bound) => value !== bound,
}

/** The stocks that are searched at all. Whoever changes a condition searches among the same ones again. */
export async function matchUniverse(
  owner: string,
  table: ScreenTable,
  universe: ScreenUniverse = {},
): Promise<readonly number[]> {
  const key = JSON.stringify(universe)
  let indexes = table.universes.get(key)
  // The result is stored only after the search has succeeded, so one that throws leaves nothing
  // behind and can be tried again.
  if (!indexes) table.universes.set(key, (indexes = await findUniverse(owner, table, universe)))
  return indexes
}

async function findUniverse(owner: string, { stocks, kind }: ScreenTable, universe: ScreenUniverse): Promise<number[]> {
  const { symbols, boards, industries, concepts, excludeSt, excludeNewDays, includeSuspended } = universe
  const wanted = symbols && new Set(symbols.map(({ instrumentId }) => instrumentId?.toLowerCase()))
  // An absent list skips its test, whereas an empty one lets no stock through. Boards exist only
  // for the CN table, so asking for them elsewhere finds nothing.
  const isEligible = ({ instrument, isTraded }: StockDay) =>
    (includeSuspended || isTraded) &&
    (!wanted || wanted.has(instrument.instrumentId)) &&
    (!boards || (kind === 'CN' && boards.includes(boardOf(instrument).key))) &&
    (!industries || industries.includes(instrument.industry ?? '')) &&
    (!concepts || concepts.some((concept) => instrument.concepts?.includes(concept))) &&
    (!excludeSt || !isSpecialTreatment(nameOf(instrument)))
  // Reading the bars of a whole market takes seconds when nobody has asked for them before.
  const isOldEnough = ({ bars }: StockDay) => !excludeNewDays || bars.length > excludeNewDays
  // The order matters: `isOldEnough` reads bars only for stocks that passed the cheaper tests.
  // With `excludeNewDays` at 60, a stock needs at least 61 bars.
  const verdicts = await new Turns(owner).map(stocks, (stock) => isEligible(stock) && isOldEnough(stock))
  return verdicts.flatMap((isMember, index) => (isMember ? [index] : []))
}

export async function matchNode(owner: string, table: ScreenTable, node: ScreenNode): Promise<Verdicts> {
  if (isScreenLeaf(node)) return matchLeaf(owner, table, node)
  const isAll = 'all' in node
  const members = await Promise.all((isAll ? node.all : node.any).map((member) => matchNode(owner, table, member)))
  const choose = isAll ? Math.min : Math.max
  // For verdicts HOLDS and UNKNOWN on one stock, "all" takes the minimum, UNKNOWN, and "any" the
  // maximum, HOLDS. A group needs at least one member, because the reduce has no starting value.
  return members.reduce((one, other) => one.map((verdict, index) => choose(verdict, other[index]!)))
}

async function matchLeaf(owner: string, table: ScreenTable, leaf: ScreenLeaf): Promise<Verdicts> {
  const { op = '>=', value, ref, pctRank } = leaf
  const field = findField(leaf.field, table.kind)!
  // A new array is filled with 0, which is `UNKNOWN`, so a stock skipped below already has its
  // verdict.
  const verdicts = new Uint8Array(table.stocks.length)
  if (field.kind === 'category') {
    const names = new Set(value as string[])
    for (const [index, stock] of table.stocks.entries()) {
      const own = field.read(stock)
      const isNamed = own.some((name) => names.has(name))
      // Comparing with `op !== 'notIn'` flips the answer for that operator alone. A stock without
      // any name stays unknown even for "notIn", so it is not found by excluding others.
      verdicts[index] = own.length === 0 ? UNKNOWN : isNamed === (op !== 'notIn') ? HOLDS : FAILS
    }
    return verdicts
  }
  const values = pctRank ? await table.rank(owner, field, pctRank.within) : await table.column(owner, field)
  const other = ref ? findField(ref, table.kind) : undefined
  const bounds = other && other.kind !== 'category' ? await table.column(owner, other) : undefined
  const bound = pctRank?.value ?? (value as number)
  // Only "between" sets `low`, and both of its ends count as inside. `compare` is then undefined,
  // but the test on `low` below keeps it from being called.
  const [low, high] = op === 'between' ? (value as [number, number]) : []
  const compare = COMPARE[op as Comparison]
  // Rounding applies only to percentages held against typed numbers. Ranks and comparisons between
  // two fields use the exact figures.
  const isTyped = field.kind === 'percent' && !pctRank && !other
  // `[value].flat()` makes a list of either form: 3 becomes [3], and the pair [3, 5] stays [3, 5].
  const rounded = isTyped ? roundedPercentFor([value].flat() as number[]) : undefined
  for (let index = 0; index < verdicts.length; index++) {
    const found = rounded ? rounded(values[index]!) : values[index]!
    const against = bounds ? bounds[index]! : bound
    // A figure that is missing is NaN, and equals nothing.
    if (found !== found || against !== against) continue
    const holds = low === undefined ? compare(found, against) : found >= low && found <= high!
    verdicts[index] = holds ? HOLDS : FAILS
  }
  return verdicts
}
