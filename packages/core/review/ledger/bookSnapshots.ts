// A holding's book snapshots also travel in the note of its opening entry, so that they survive wherever only the trades
// are stored. People see and edit only the text before that block.
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { parseJson } from '#packages/core/records/parseJson.ts'
import { fieldsOf, listOf } from '#packages/core/records/readFields.ts'
import { trimmedText } from '#packages/core/records/trimmedText.ts'
import type { BookSnapshot, Holding, LedgerTrade } from './Holding.ts'

export const MAX_NOTE_LENGTH = 2000
const MAX_EMBEDDED = 36
const BLOCK_START = '<!--ks-book:'
const BLOCK_END = '-->'
const BLOCK_AND_SPACE_BEFORE = /\s*<!--ks-book:[\s\S]*$/

/** Returns the note with a block of the newest snapshots that fit, in place of the block that it had. */
export function embedBookSnapshots(note: string, snapshots: readonly BookSnapshot[]): string {
  const text = noteTextOf(note)
  const room = MAX_NOTE_LENGTH - text.length - (text ? 1 : 0) - BLOCK_START.length - BLOCK_END.length - '[]'.length
  const taken: string[] = []
  let length = 0
  for (const snapshot of snapshots.slice(-MAX_EMBEDDED).toReversed()) {
    const json = toShortJson(snapshot)
    length += json.length + (taken.length > 0 ? 1 : 0)
    if (length > room) break
    taken.unshift(json)
  }
  if (taken.length === 0) return text
  const block = `${BLOCK_START}[${taken.join(',')}]${BLOCK_END}`
  return text ? `${text}\n${block}` : block
}

export function parseBookSnapshots(note: string): BookSnapshot[] {
  const start = note.indexOf(BLOCK_START)
  const end = note.indexOf(BLOCK_END, start)
  if (start < 0 || end < 0) return []
  return listOf(parseJson(note.slice(start + BLOCK_START.length, end))).flatMap((value) => {
    const { d, s, q, c, pq, pc, t } = fieldsOf(value)
    const date = trimmedText(d)
    if ((s !== 'screenshot' && s !== 'manual') || !date || !isFiniteNumber(q) || !isFiniteNumber(c)) return []
    return {
      date,
      source: s,
      quantity: q,
      avgCost: c,
      previousQuantity: numberOrZero(pq),
      previousAvgCost: numberOrZero(pc),
      recordedAt: numberOrZero(t),
    }
  })
}

/** What a person sees of a note. */
export function noteTextOf(note: string | undefined): string {
  return (note ?? '').replace(BLOCK_AND_SPACE_BEFORE, '').trim()
}

/** The note after a person has edited its text: the block that it had comes back behind it. */
export function withNoteText(note: string | undefined, text: string): string {
  return embedBookSnapshots(text, parseBookSnapshots(note ?? ''))
}

/** The holding's own list has all of them. A block may have had no room for the oldest. */
export function bookSnapshotsOf(holding: Pick<Partial<Holding>, 'bookSnapshots' | 'trades'>): readonly BookSnapshot[] {
  const { bookSnapshots, trades = [] } = holding
  if (bookSnapshots && bookSnapshots.length > 0) return bookSnapshots
  return parseBookSnapshots(openingEntryOf(trades)?.note ?? '')
}

const QUANTITY_TOLERANCE = 0.0001
/** Brokers show a cost with three or four decimals. */
const COST_TOLERANCE = 0.0001

export function isSameQuantity(a: number, b: number): boolean {
  return Math.abs(a - b) <= QUANTITY_TOLERANCE
}

export function isSameCost(a: number, b: number): boolean {
  return Math.abs(a - b) <= COST_TOLERANCE
}

/** Whether the book said something else than the ledger, whose entries up to its date then gave way to it. */
export function changesQuantity({ quantity, previousQuantity }: BookSnapshot): boolean {
  return !isSameQuantity(quantity, previousQuantity)
}

export function openingEntryOf(trades: readonly LedgerTrade[]): LedgerTrade | undefined {
  return trades.find(({ kind }) => kind === 'opening')
}

function toShortJson(snapshot: BookSnapshot): string {
  const { date: d, source: s, quantity: q, avgCost: c, recordedAt: t } = snapshot
  return JSON.stringify({ d, s, q, c, pq: snapshot.previousQuantity, pc: snapshot.previousAvgCost, t })
}

function numberOrZero(value: unknown): number {
  return isFiniteNumber(value) ? value : 0
}
