/*
 * Builds the closing table of a run: a row for each listed stock and a column for each figure that
 * the blocks ask for. The columns are settled from the blocks first, then filled one after the
 * other over all rows. `items` and `listed` share their positions, and a cell finds its column by
 * the key from `keyOf`. Numbers come from `readFigures`, all other kinds from `readWords`. Between
 * pieces of work the code waits on `turns` whenever the current turn is over.
 */
import { nameIn } from '#local-services/operations/agent/wording/figures.ts'
import { findCanvasField, isMemberField } from '#local-services/operations/canvases/catalogue/canvasFields.ts'
import type { EventField } from '#local-services/operations/agent/screener/fields/Field.ts'
import { tradingDaysFrom } from '#local-services/operations/agent/screener/fields/tradingDaysFrom.ts'
import type { StockDay } from '#local-services/operations/agent/screener/StockDay.ts'
import { fillText, joinList, text, type Texts } from '#local-services/operations/api/languages.ts'
import { eventWindowOf, type EventWindow } from '#local-services/operations/canvases/filter/judgeLeaf.ts'
import { dateKeyOfDay, type Day } from '#packages/core/markets/zones/days.ts'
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
import { plainTell, SOURCES, statedFact, tellFact } from './facts.ts'

/**
 * Limits the rows alone. With 450 stocks entering, `listed` is 300 and `total` still says 450.
 */
const MAX_LISTED = 300
/**
 * Limits what sorts and conditions may add. Columns that the user asked for are kept even beyond
 * it.
 */
const MAX_COLUMNS = 10

const WINDOWS: Record<EventWindow['side'], Texts> = {
  past: text('近 {days} 日', '近 {days} 日', 'past {days} d', '過去{days}日', '지난 {days}일'),
  next: text('未来 {days} 日', '未來 {days} 日', 'next {days} d', '今後{days}日', '앞으로 {days}일'),
}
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
    const key = keyOf(ref)
    if (isNumber(ref.id)) {
      const { fact, label } = await readFigures(asking, ref.id, { args: ref.args, timeframe: ref.tf })
      columns.push({ key, label, align: 'right' })
      // A missing figure becomes null in the cell, so every row still has an entry under each key.
      for (const [place, index] of listed.entries()) items[place]!.cells[key] = tellFact(fact(index))
    } else {
      const { label, align = 'left', tellOf } = await readWords(ref, asking)
      columns.push({ key, label, align })
      for (const [place, index] of listed.entries()) {
        items[place]!.cells[key] = tellOf(day.table.stocks[index]!)
        // Checked after every stock, since one event cell may test several windows. Columns of
        // numbers check once, after the whole column.
        if (turns.isOver) await turns.next()
      }
    }
    if (turns.isOver) await turns.next()
  }
  return { items, columns, listed: listed.length, total: entering.length }
}

interface AskedField extends FieldRef {
  tf: ConditionTimeframe
  /** Of an event: when it is looked for. */
  window?: EventWindow
}

/**
 * Price and change, then the columns that the user has asked for. The numbers of sorts and conditions follow as long as
 * there is room.
 */
function askedFields(blocks: readonly CanvasBlock[]): AskedField[] {
  // A disabled condition adds no column, even when its role is `column`.
  const leaves = blocks.flatMap(({ where }) => leavesOf(where)).filter(({ disabled }) => !disabled)
  const sorts = blocks.flatMap((block): AskedField[] => {
    const { key } = block.kind === 'sort' ? sortSpecOf(block) : { key: null }
    if (!key) return []
    const { fieldId: id, number } = readSortToken(key.token)
    return [{ id, args: number === null ? [] : [number], tf: '1d' }]
  })
  // Price and change come first, so they keep the first two places when a column condition names
  // them again. Ids that the catalogue does not know are dropped here, which later lets
  // `readWords` rely on finding its field.
  const chosen = byKey([
    { id: 'price', args: [], tf: '1d' },
    { id: 'pctChg', args: [], tf: '1d' },
    ...leaves.filter(({ role }) => role === 'column').flatMap(fieldsOf),
  ]).filter(({ id }) => findCanvasField(id) && !isName(id))
  // Sorts stand before conditions, so they get the remaining room first.
  const others = [...sorts, ...leaves.filter(({ role }) => role !== 'column').flatMap(fieldsOf)]
  const all = byKey([...chosen, ...others.filter(({ id }) => isNumber(id))])
  // With 4 chosen columns and 9 others, the 4 and the first 6 others remain. With 12 chosen, all
  // 12 remain and no other is added.
  return all.slice(0, Math.max(MAX_COLUMNS, chosen.length))
}

/** The condition's own field and the one that it is compared with, once for each timeframe. */
function fieldsOf(leaf: ConditionLeaf): AskedField[] {
  const { field, rhs } = leaf
  return [field, ...(rhs?.field ? [rhs.field] : [])].flatMap(({ id, args }): AskedField[] => {
    const known = findCanvasField(id)
    if (known?.kind === 'event') return [{ id, args, tf: '1d', window: eventWindowOf(leaf) }]
    // The timeframes are those of the condition's own field, even for the field on its right, so
    // two lines that are compared appear for the same timeframes. Fields that are no line are read
    // by the day.
    const timeframes = known && 'line' in known && known.line ? timeframesOf(field) : (['1d'] as const)
    return timeframes.map((tf) => ({ id, args, tf }))
  })
}

/**
 * A Map keeps the place of the first field with a key but the value of the last.
 */
function byKey(fields: readonly AskedField[]): AskedField[] {
  return [...new Map(fields.map((field) => [keyOf(field), field])).values()]
}

function keyOf(field: AskedField): string {
  const { window } = field
  // The window belongs to the key, so the same event looked for in the past 5 days and in the next
  // 5 days gets two columns.
  return window ? `${keyOfField(field)} ${window.side} ${window.days}` : keyOfField(field)
}

function isNumber(id: string): boolean {
  const kind = findCanvasField(id)?.kind
  return kind === 'number' || kind === 'percent'
}

/** The name stands in the first column anyway. */
function isName(id: string): boolean {
  return findCanvasField(id)?.kind === 'text'
}

interface Words {
  label: string
  align?: 'right'
  /** Null when the value is missing. */
  tellOf: (stock: StockDay) => ReviewRichText | null
}

/** Names and states as the catalogue calls them, and the days of events. */
async function readWords({ id, window }: AskedField, asking: Asking): Promise<Words> {
  const { language, member } = asking
  const field = findCanvasField(id)!
  // An event always carries its window here: of the sources of columns, only `fieldsOf` can let an
  // event through, and it sets one.
  const label = field.label[language]
  if (field.kind === 'event') return readEvent(field, window!, asking)
  if (field.kind === 'flag') {
    return {
      label,
      tellOf(stock) {
        const isSo = isMemberField(field) ? field.read(stock, member) : field.read(stock)
        // Undefined means that nothing is known and leaves the cell empty. It must not turn into a
        // "No".
        return isSo === undefined ? null : plainTell((isSo ? YES : NO)[language])
      },
    }
  }
  const { options, states } = describedField(id, language)!
  const names = new Map([...options, ...states].map((known) => [known.value, known.label]))
  return {
    label,
    tellOf(stock) {
      // Brings one value, a list or nothing into the same shape: 'a' becomes ['a'], a list stays
      // as it is, and undefined becomes an empty list, which ends as null.
      const values = field.kind === 'category' || field.kind === 'state' ? [field.read(stock) ?? []].flat() : []
      // A value that the catalogue has no label for is shown as it is.
      const words = values.map((value) => names.get(value) ?? value)
      return words.length > 0 ? plainTell(joinList(words, language)) : null
    },
  }
}

async function readEvent(field: EventField, window: EventWindow, asking: Asking): Promise<Words> {
  const { date, day, language, turns } = asking
  const { days, side } = window
  // Must be finished before the first `tellOf`, which asks the field about single stocks and
  // cannot wait.
  if (field.prepare) await turns.run(field.prepare(day.table, days))
  const name = field.label[language]
  return {
    label: `${name} · ${fillText(WINDOWS[side][language], { days })}`,
    // A date is as little to be broken as a number.
    align: 'right',
    tellOf(stock) {
      const found = dayOfEvent(field, stock, window)
      if (found === undefined) return null
      const source = [nameIn(stock.instrument, language), name, SOURCES[field.place][language]]
      // The fact shows the date as text and keeps the day's number as its value.
      return tellFact(statedFact(dateKeyOfDay(found), found, source, { date }))
    },
  }
}

/** The day nearest to the stock's own. */
function dayOfEvent(field: EventField, stock: StockDay, { days, side }: EventWindow): Day | undefined {
  // The widest window is tested first. Without this, the search below would end at `days` even for
  // a stock that has no such event.
  if (!field.happens(stock, days, side)) return undefined
  let [low, high] = [1, days]
  // Finds the smallest window that holds the event. This needs `happens` to stay true for every
  // wider window. For an event 3 days off and `days` 10, it tries 5 (yes), 3 (yes) and 2 (no), and
  // ends at 3.
  while (low < high) {
    const middle = Math.floor((low + high) / 2)
    if (field.happens(stock, middle, side)) high = middle
    else low = middle + 1
  }
  const { first, last } = tradingDaysFrom(stock.day, low, side)
  // The next smaller window missed the event, so it lies at the far end of this one: the first day
  // when looking back, the last when looking ahead.
  return side === 'past' ? first : last
}
