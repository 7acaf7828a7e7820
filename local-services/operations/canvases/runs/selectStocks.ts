// The blocks that need no question: which stocks enter, and which of them a sort keeps.
import { boardsOf, isMember } from '#local-services/market/catalogue/boards.ts'
import type { Instrument } from '#local-services/market/catalogue/Instrument.ts'
import { findCanvasField, parametersOf } from '#local-services/operations/canvases/catalogue/canvasFields.ts'
import { NOW } from '#local-services/operations/canvases/filter/CanvasDay.ts'
import { numbersOf, type Judging } from '#local-services/operations/canvases/filter/judgeLeaf.ts'
import {
  groupOf,
  pickedOf,
  readSortToken,
  sectorOf,
  sortSpecOf,
  type CanvasBlock,
} from '#packages/core/canvas/CanvasBlock.ts'

export interface Entered {
  /** The indexes of the stocks on their day, each once. */
  stocks: number[]
  /** How many others were named: only A-shares have the catalogue's readings. */
  leftOut: number
}

/**
 * Finds the stocks a canvas begins with. Each index is a place in `day.table.stocks`, the same
 * index by which later steps look up values, so it holds for this day only.
 */
export function enterStocks(block: CanvasBlock, { day, member }: Omit<Judging, 'entering'>): Entered {
  const all = day.table.stocks.map((_, index) => index)
  switch (block.kind) {
    case 'market':
      return { stocks: all, leftOut: 0 }
    case 'sector': {
      // A sector that matches no board lets no stock in, and none counts as left out.
      const board = boardsOf('CN').find(({ code }) => code === sectorOf(block))
      const isIn = (index: number) => board !== undefined && isMember(board, day.table.stocks[index]!.instrument)
      return { stocks: all.filter(isIn), leftOut: 0 }
    }
    case 'pick': {
      const catalogue = day.market.catalogueAt(day.atMs)
      // The id goes first and the code is the fallback. A pick that neither finds stays in the
      // array as a gap, so that `placesOf` can count it.
      return placesOf(
        pickedOf(block).map(({ instrumentId, code }) => catalogue.find(instrumentId) ?? catalogue.findBySymbol(code)),
      )
    }
    case 'group': {
      const group = groupOf(block)
      const held = [...member.held.values()].map(({ instrument }) => instrument)
      // Holdings without a known instrument become gaps too, one for each, which puts them in
      // `leftOut`.
      const unknown = Array.from({ length: member.unknownHoldings }, () => undefined)
      const isIn = (groupIds: readonly string[]) => group === 'withHold' || group === 'all' || groupIds.includes(group)
      const watched = member.entries.filter(({ groupIds }) => isIn(groupIds)).map(({ instrument }) => instrument)
      if (group === 'hold') return placesOf([...held, ...unknown])
      // Held stocks come before watched ones; a stock that is both is reduced to one by the set in
      // `placesOf`.
      return placesOf(group === 'withHold' ? [...held, ...unknown, ...watched] : watched)
    }
    default:
      return { stocks: [], leftOut: 0 }
  }

  function placesOf(instruments: readonly (Instrument | undefined)[]): Entered {
    const named = new Set(instruments)
    // Counted on the array, since the set folds all gaps into one. For [A, A, gap, gap, B] with B
    // not in the day's table: missing 2, named 2, stocks 1, so leftOut is 2 − 1 + 2 = 3.
    const missing = instruments.filter((instrument) => !instrument).length
    named.delete(undefined)
    // `??` and not `||`, because 0 is a valid place.
    const stocks = [...named].flatMap((instrument) => day.placeOf(instrument!.instrumentId) ?? [])
    return { stocks, leftOut: named.size - stocks.length + missing }
  }
}

/** Missing values come last, and equal ones stay in the order of their codes. */
export async function sortStocks(block: CanvasBlock, judging: Judging): Promise<number[]> {
  const { key, keep } = sortSpecOf(block)
  const { entering, day } = judging
  if (!key) return entering.slice(0, keep)
  const { fieldId, number } = readSortToken(key.token)
  const field = findCanvasField(fieldId)
  const args = field && number !== null ? parametersOf(field, { args: [number] }) : []
  const values = await numbersOf({ id: fieldId, args }, judging, '1d', NOW)
  const sign = key.order === 'asc' ? 1 : -1
  const codeOf = (index: number) => day.table.stocks[index]!.instrument.displaySymbol
  const compare = (a: number, b: number) => {
    const [one, other] = [values[a]!, values[b]!]
    // Stands before the sign is applied, so missing values come last in both directions. Two
    // missing ones give 0 and fall through to their codes.
    if (Number.isNaN(one) || Number.isNaN(other)) return Number(Number.isNaN(one)) - Number(Number.isNaN(other))
    return sign * (one - other)
  }
  // Cuts only after sorting; the other way round, `keep` would pick by order of entry.
  return entering.toSorted((a, b) => compare(a, b) || (codeOf(a) < codeOf(b) ? -1 : 1)).slice(0, keep)
}
