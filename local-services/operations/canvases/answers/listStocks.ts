import { nameIn } from '#local-services/operations/agent/wording/figures.ts'
import { findCanvasField } from '#local-services/operations/canvases/catalogue/canvasFields.ts'
import { readSortToken, sortSpecOf, type CanvasBlock } from '#packages/core/canvas/CanvasBlock.ts'
import { keyOfField, type FieldRef } from '#packages/core/canvas/conditions.ts'
import { leavesOf } from '#packages/core/canvas/conditionTree.ts'
import type { ReviewRunList } from '#packages/core/canvas/ReviewCanvas.ts'
import { readFigures, type Asking } from './Asking.ts'
import { tellFact } from './facts.ts'

const MAX_LISTED = 300
const MAX_COLUMNS = 10

/** The stocks that a run ends with, and the figures by which they were chosen. */
export async function listStocks(blocks: readonly CanvasBlock[], asking: Asking): Promise<ReviewRunList> {
  const { day, entering, language, member, turns } = asking
  const listed = entering.slice(0, MAX_LISTED)
  const columns: ReviewRunList['columns'] = []
  const items = listed.map((index): ReviewRunList['items'][number] => {
    const { instrument } = day.table.stocks[index]!
    return {
      name: nameIn(instrument, language),
      symbol: instrument.displaySymbol,
      held: member.held.has(instrument.instrumentId),
      cells: {},
    }
  })
  for (const ref of askedFields(blocks)) {
    const key = keyOfField(ref)
    const { fact, label } = await readFigures(asking, ref.id, { args: ref.args })
    columns.push({ key, label, align: 'right' })
    for (const [place, index] of listed.entries()) items[place]!.cells[key] = tellFact(fact(index))
    if (turns.isOver) await turns.next()
  }
  return { items, columns, listed: listed.length, total: entering.length }
}

/** Price and change, then the numbers of columns, sorts and conditions, in this order, since there is room for a few. */
function askedFields(blocks: readonly CanvasBlock[]): FieldRef[] {
  const leaves = blocks.flatMap(({ where }) => leavesOf(where)).filter(({ disabled }) => !disabled)
  const chosen = leaves.toSorted((a, b) => Number(b.role === 'column') - Number(a.role === 'column'))
  const sorts = blocks.flatMap((block) => {
    const { key } = block.kind === 'sort' ? sortSpecOf(block) : { key: null }
    if (!key) return []
    const { fieldId: id, number } = readSortToken(key.token)
    return { id, args: number === null ? [] : [number] }
  })
  const asked: FieldRef[] = [
    { id: 'price', args: [] },
    { id: 'pctChg', args: [] },
    ...sorts,
    ...chosen.flatMap(({ field, rhs }) => [field, ...(rhs?.field ? [rhs.field] : [])]),
  ]
  const byKey = new Map(asked.map(({ id, args }) => [keyOfField({ id, args }), { id, args }]))
  return [...byKey.values()].filter(({ id }) => isNumber(id)).slice(0, MAX_COLUMNS)
}

function isNumber(id: string): boolean {
  const kind = findCanvasField(id)?.kind
  return kind === 'number' || kind === 'percent'
}
