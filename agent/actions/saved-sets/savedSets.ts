// Indicator templates and drawing compositions are both lists of named sets, and the agent manages them the same way.
import type { KitOutcome } from '#agent/actions/journal/createJournaledActionKit.ts'
import { t } from '#app/i18n/i18n.ts'
import { contentHash } from '#packages/core/storage/storedForm.ts'

interface SavedSet {
  id: string
  name: string
  updatedAt: number
}

/** How the store of one kind of sets is read and written. */
export interface SetList<Item extends SavedSet> {
  read: () => readonly Item[]
  write: (items: Item[]) => void
  /** The last word of the texts, and the first of the codes. */
  kind: 'template' | 'composition'
}

/**
 * How an action has left a set, which tells whether the user has changed it since. The undo of a later action brings the
 * content back, but not the time.
 */
interface SetAsLeft {
  updatedAt: number
  /** Older records lack it. */
  contentHash?: string
}

/** What an undo needs. */
export type SavedSetUndo<Item> =
  | ({ op: 'save'; id: string } & SetAsLeft)
  | ({ op: 'change'; before: Item } & SetAsLeft)
  | { op: 'delete'; before: Item; index: number }

export interface SetsBefore {
  ids: string[]
  /** When the set that is to be changed was last changed. */
  updatedAt?: number
}

export function describeSets<Item extends SavedSet>({ read }: SetList<Item>, id: string | undefined): SetsBefore {
  const items = read()
  const updatedAt = items.find((item) => item.id === id)?.updatedAt
  return { ids: items.map((item) => item.id), ...(updatedAt !== undefined && { updatedAt }) }
}

/** The undo record of what has just been done to the set. */
export function undoOfSet<Item extends SavedSet>(
  { read }: SetList<Item>,
  op: string,
  id: string,
  before: readonly Item[],
): SavedSetUndo<Item> {
  const index = before.findIndex((item) => item.id === id)
  if (op === 'delete') return { op, before: before[index]!, index }
  const left = asLeft(read().find((item) => item.id === id)!)
  return op === 'save' ? { op, id, ...left } : { op: 'change', before: before[index]!, ...left }
}

function asLeft({ updatedAt, ...content }: SavedSet): Required<SetAsLeft> {
  return { updatedAt, contentHash: contentHash(content) }
}

export function undoSetChange<Item extends SavedSet>(
  { read, write, kind }: SetList<Item>,
  undo: SavedSetUndo<Item>,
): void {
  const items = read()
  // Of two devices' lists, the set that was changed last counts, and that is this one.
  const renewed = (item: Item) => ({ ...item, updatedAt: Date.now() })
  const refuse = (key: 'undoChanged' | 'undoMissing' | 'undoNameTaken') =>
    new Error(t(`chartAgent.memberManage.${kind}.${key}`))
  if (undo.op === 'delete') {
    const { before, index } = undo
    if (items.some(({ id, name }) => id === before.id || name === before.name)) throw refuse('undoChanged')
    return write(items.toSpliced(index, 0, renewed(before)))
  }
  const id = undo.op === 'save' ? undo.id : undo.before.id
  const current = items.find((item) => item.id === id)
  if (!current) throw refuse('undoMissing')
  const isAsLeft = current.updatedAt === undo.updatedAt || asLeft(current).contentHash === undo.contentHash
  if (!isAsLeft) throw refuse('undoChanged')
  const isTaken = undo.op === 'change' && items.some((item) => item !== current && item.name === undo.before.name)
  if (isTaken) throw refuse('undoNameTaken')
  const restored = undo.op === 'save' ? [] : renewed(undo.before)
  write(items.flatMap((item) => (item === current ? restored : item)))
}

/** Tells how an interrupted change has ended. What was there before is no longer known, so only a new set can be undone. */
export function judgeSetChange<Item extends SavedSet>(
  { read }: SetList<Item>,
  { op, id, name }: { op: string; id: string | undefined; name: string },
  { ids, updatedAt }: SetsBefore,
): KitOutcome<SavedSetUndo<Item>> {
  const items = read()
  if (op === 'save') {
    const saved = items.find((item) => item.name === name && !ids.includes(item.id))
    return saved
      ? { objectIds: [saved.id], local: { op: 'save', id: saved.id, ...asLeft(saved) } }
      : { errorCode: 'sync_failed' }
  }
  const current = items.find((item) => item.id === id)
  const isDone =
    op === 'delete' ? !current && ids.includes(id!) : current !== undefined && current.updatedAt !== updatedAt
  return isDone ? { objectIds: [id!] } : { errorCode: 'sync_failed' }
}
