import { nameOf } from '#local-services/data/catalogue/toCatalogInstrument.ts'
import { boardOf } from '#local-services/data/reference/shares/listings.ts'
import { statusOn } from '#local-services/market/catalogue/Instrument.ts'
import { isSpecialTreatment } from '#packages/core/markets/priceLimits.ts'
import {
  isScreenLeaf,
  type Comparison,
  type ScreenLeaf,
  type ScreenNode,
  type ScreenUniverse,
} from '#packages/core/screen/ScreenSpec.ts'
import { findField } from './fields.ts'
import type { ScreenTable } from './ScreenTable.ts'
import type { StockDay } from './StockDay.ts'

/** What a condition says of each stock of a table, by its index. */
export interface Match {
  holds: (index: number) => boolean
  /** Whether the stock has a value for it. */
  isKnown: (index: number) => boolean
}

const COMPARE: Record<Comparison, (value: number, bound: number) => boolean> = {
  '>=': (value, bound) => value >= bound,
  '>': (value, bound) => value > bound,
  '<=': (value, bound) => value <= bound,
  '<': (value, bound) => value < bound,
  '=': (value, bound) => value === bound,
  '!=': (value, bound) => value !== bound,
}

export function matchUniverse({ stocks, day, kind }: ScreenTable, universe: ScreenUniverse = {}): number[] {
  const { symbols, boards, industries, concepts, excludeSt, excludeNewDays, includeSuspended } = universe
  const wanted = symbols && new Set(symbols.map(({ instrumentId }) => instrumentId?.toLowerCase()))
  const isEligible = ({ instrument }: StockDay) =>
    (includeSuspended || statusOn(instrument, day) === 'active') &&
    (!wanted || wanted.has(instrument.instrumentId)) &&
    (!boards || (kind === 'CN' && boards.includes(boardOf(instrument).key))) &&
    (!industries || industries.includes(instrument.industry ?? '')) &&
    (!concepts || concepts.some((concept) => instrument.concepts?.includes(concept))) &&
    (!excludeSt || !isSpecialTreatment(nameOf(instrument)))
  const isOldEnough = ({ bars }: StockDay) => !excludeNewDays || bars.length > excludeNewDays
  return stocks.flatMap((stock, index) => (isEligible(stock) && isOldEnough(stock) ? [index] : []))
}

export async function matchNode(table: ScreenTable, node: ScreenNode): Promise<Match> {
  if (isScreenLeaf(node)) return matchLeaf(table, node)
  const isAll = 'all' in node
  const members = await Promise.all((isAll ? node.all : node.any).map((member) => matchNode(table, member)))
  return {
    holds: (index) => (isAll ? members.every(({ holds }) => holds(index)) : members.some(({ holds }) => holds(index))),
    isKnown: (index) =>
      isAll ? members.every(({ isKnown }) => isKnown(index)) : members.some(({ isKnown }) => isKnown(index)),
  }
}

/** A stock without a value never matches, whichever the operator. */
async function matchLeaf(table: ScreenTable, leaf: ScreenLeaf): Promise<Match> {
  const { op = '>=', value, ref, pctRank } = leaf
  const field = findField(leaf.field, table.kind)!
  if (field.kind === 'category') {
    const names = new Set(value as string[])
    const namesOf = (index: number) => field.read(table.stocks[index]!)
    const isKnown = (index: number) => namesOf(index).length > 0
    const isNamed = (index: number) => namesOf(index).some((name) => names.has(name))
    return { isKnown, holds: (index) => isKnown(index) && isNamed(index) === (op !== 'notIn') }
  }
  const values = pctRank ? await table.rank(field, pctRank.within) : await table.column(field)
  if (op === 'between') {
    const [low, high] = value as [number, number]
    const isWithin = (found: number | undefined) => found !== undefined && found >= low && found <= high
    return { isKnown: (index) => values[index] !== undefined, holds: (index) => isWithin(values[index]) }
  }
  const other = ref ? findField(ref, table.kind) : undefined
  const others = other && other.kind !== 'category' ? await table.column(other) : undefined
  const boundOf = (index: number) => (others ? others[index] : (pctRank?.value ?? (value as number)))
  const compare = COMPARE[op as Comparison]
  const isKnown = (index: number) => values[index] !== undefined && boundOf(index) !== undefined
  return { isKnown, holds: (index) => isKnown(index) && compare(values[index]!, boundOf(index)!) }
}
