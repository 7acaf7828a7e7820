import { nameIn } from '#local-services/operations/agent/wording/figures.ts'
import { findCanvasField, isMemberField } from '#local-services/operations/canvases/catalogue/canvasFields.ts'
import { text } from '#local-services/operations/api/languages.ts'
import { describedField } from '#local-services/operations/canvases/catalogue/describeCatalog.ts'
import { readSortToken, sortSpecOf, type CanvasBlock } from '#packages/core/canvas/CanvasBlock.ts'
import {
  keyOfField,
  timeframesOf,
  type ConditionLeaf,
  type ConditionTimeframe,
  type FieldRef,
} from '#packages/core/canvas/conditions.ts'
import { leavesOf } from '#packages/core/canvas/conditionTree.ts'
import type { ReviewRichText, ReviewRunList } from '#packages/core/canvas/ReviewCanvas.ts'
import { readFigures, type Asking } from './Asking.ts'
import { plainTell, tellFact } from './facts.ts'

const MAX_LISTED = 300
const MAX_COLUMNS = 10

const YES = text('是', '是', 'Yes', 'はい', '예')
const NO = text('否', '否', 'No', 'いいえ', '아니요')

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
    if (isNumber(ref.id)) {
      const { fact, label } = await readFigures(asking, ref.id, { args: ref.args, timeframe: ref.tf })
      columns.push({ key, label, align: 'right' })
      for (const [place, index] of listed.entries()) items[place]!.cells[key] = tellFact(fact(index))
    } else {
      columns.push({ key, label: findCanvasField(ref.id)!.label[language], align: 'left' })
      for (const [place, index] of listed.entries()) items[place]!.cells[key] = tellWords(ref.id, index, asking)
    }
    if (turns.isOver) await turns.next()
  }
  return { items, columns, listed: listed.length, total: entering.length }
}

interface AskedField extends FieldRef {
  tf: ConditionTimeframe
}

/**
 * Price and change, then the columns that the user has asked for. The numbers of sorts and conditions follow as long as
 * there is room.
 */
function askedFields(blocks: readonly CanvasBlock[]): AskedField[] {
  const leaves = blocks.flatMap(({ where }) => leavesOf(where)).filter(({ disabled }) => !disabled)
  const sorts = blocks.flatMap((block): AskedField[] => {
    const { key } = block.kind === 'sort' ? sortSpecOf(block) : { key: null }
    if (!key) return []
    const { fieldId: id, number } = readSortToken(key.token)
    return [{ id, args: number === null ? [] : [number], tf: '1d' }]
  })
  const chosen = byKey([
    { id: 'price', args: [], tf: '1d' },
    { id: 'pctChg', args: [], tf: '1d' },
    ...leaves.filter(({ role }) => role === 'column').flatMap(fieldsOf),
  ]).filter(({ id }) => isNumber(id) || hasWords(id))
  const others = [...sorts, ...leaves.filter(({ role }) => role !== 'column').flatMap(fieldsOf)]
  const all = byKey([...chosen, ...others.filter(({ id }) => isNumber(id))])
  return all.slice(0, Math.max(MAX_COLUMNS, chosen.length))
}

/** The condition's own field and the one that it is compared with, once for each timeframe. */
function fieldsOf({ field, rhs }: ConditionLeaf): AskedField[] {
  return [field, ...(rhs?.field ? [rhs.field] : [])].flatMap(({ id, args }) => {
    const known = findCanvasField(id)
    const timeframes = known && 'line' in known && known.line ? timeframesOf(field) : (['1d'] as const)
    return timeframes.map((tf) => ({ id, args, tf }))
  })
}

function byKey(fields: readonly AskedField[]): AskedField[] {
  return [...new Map(fields.map((field) => [keyOfField(field), field])).values()]
}

function isNumber(id: string): boolean {
  const kind = findCanvasField(id)?.kind
  return kind === 'number' || kind === 'percent'
}

function hasWords(id: string): boolean {
  const kind = findCanvasField(id)?.kind
  return kind === 'category' || kind === 'state' || kind === 'flag'
}

/** Names and states as the catalogue calls them. Null when the value is missing. */
function tellWords(id: string, index: number, { day, language, member }: Asking): ReviewRichText | null {
  const field = findCanvasField(id)!
  const stock = day.table.stocks[index]!
  if (field.kind === 'flag') {
    const isSo = isMemberField(field) ? field.read(stock, member) : field.read(stock)
    return isSo === undefined ? null : plainTell((isSo ? YES : NO)[language])
  }
  if (field.kind !== 'category' && field.kind !== 'state') return null
  const { options, states } = describedField(id, language)!
  const words = [field.read(stock) ?? []].flat().map((value) => {
    return [...options, ...states].find((known) => known.value === value)?.label ?? value
  })
  return words.length > 0 ? plainTell(words.join(language.startsWith('zh') || language === 'ja' ? '、' : ', ')) : null
}
