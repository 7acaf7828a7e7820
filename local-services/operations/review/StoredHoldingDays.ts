import { Failure } from '#local-services/operations/api/failures.ts'
import type { Documents } from '#local-services/operations/storage/Documents.ts'
import {
  isComplete,
  type HoldingDay,
  type HoldingDayAbsentItem,
  type HoldingDayDiff,
  type HoldingDayRow,
} from '#packages/core/review/records/HoldingDay.ts'
import type { AbsentDecision, HoldingDayAnswer, HoldingDayPage } from '#packages/core/wire/holdingDays.ts'
import { joinRows, type StoredRow } from './holdingRows.ts'
import type { ShownPositions } from './screenshots/findPositions.ts'
import { HOLDING_DAY } from './StoredLedger.ts'

/** The draft of a day stands beside its confirmed record, which holds until the draft replaces it. */
const DRAFT = 'draft:'

const ANSWERED = ['symbol', 'quantity', 'cost'] as const

/** A row as the user has completed it. */
export interface EditedRow extends Pick<HoldingDayRow, 'symbol' | 'quantity' | 'cost'> {
  /** By which the row is known. */
  name: string
  /** The name of the instrument that the symbol stands for. */
  title?: string | undefined
}

interface StoredHoldingDay {
  day: string
  revision: number
  rows: StoredRow[]
  /** Whether the latest screenshot ended in the middle of a position. */
  isCut: boolean
  /** Symbols of positions that the screenshots show with 0 shares. */
  sold?: string[] | undefined
  /** The names of foreign shares that the screenshots show. */
  foreign?: string[] | undefined
  confirmedAt?: number
  diff?: HoldingDayDiff
  overruled?: string[]
}

/** The days on which a user's positions were recorded from screenshots. */
export class StoredHoldingDays {
  constructor(
    private readonly docs: Documents,
    private readonly now: () => number,
    /** What a user reads about a list that may go on, and about shares that can't be recorded. */
    private readonly texts: { cut: string; foreign: (names: readonly string[]) => string },
  ) {}

  /** The draft of a day if there is one, else its confirmed record. */
  current(day: string): HoldingDay | null {
    const stored = this.draftOf(day) ?? this.confirmedOf(day)
    return stored ? this.toShown(stored) : null
  }

  /** The newest draft that no later record has replaced. */
  unfinished(): HoldingDay | null {
    const drafts = this.docs.keys(HOLDING_DAY).filter((key) => key.startsWith(DRAFT))
    const day = drafts.toSorted().at(-1)?.slice(DRAFT.length)
    return day && day >= (this.lastConfirmedDay() ?? '') ? this.current(day) : null
  }

  /** The confirmed record of a day if there is one, else its draft. */
  read(day: string): HoldingDayAnswer {
    const stored = this.confirmedOf(day) ?? this.draftOf(day)
    if (!stored) throw new Failure('NOT_FOUND')
    return { day: this.toShown(stored), diff: stored.diff, previousDay: this.recordBefore(day)?.day ?? null }
  }

  lastConfirmedDay(upTo = '9999'): string | null {
    return this.confirmedDays().findLast((day) => day <= upTo) ?? null
  }

  /** Newest first, from before a day on. */
  list(before: string | null, limit: number): HoldingDayPage {
    const days = this.confirmedDays()
      .filter((day) => !before || day < before)
      .toReversed()
    const shown = days.slice(0, limit).map((day) => summarize(this.confirmedOf(day)!))
    return { items: shown, next: days.length > limit ? shown.at(-1)!.day : '' }
  }

  /** Adds what a screenshot shows. Sold positions that no record has leave nothing to be recorded. */
  addShot(day: string, { rows, isCut, sold = [], foreign = [] }: ShownPositions): HoldingDay {
    const draft = this.draftOf(day)
    // Pages may come in any order, so an earlier one may have shown the last position of this one whole.
    const known = isCut ? rowOf(draft, rows.at(-1)?.symbol) : undefined
    const isShownWhole = known && !known.missing?.length
    const changed = this.saveDraft(day, joinRows(draft?.rows ?? [], rows), {
      isCut: isShownWhole ? draft!.isCut : isCut,
      sold: [...(draft?.sold ?? []), ...sold],
      foreign: [...(draft?.foreign ?? []), ...foreign],
    })
    if (changed.rows.length + changed.absent.length === 0) this.docs.remove(HOLDING_DAY, DRAFT + day)
    return changed
  }

  /** Takes the user's answers. A row that isn't sent is left out of the record, and with the last one the draft ends. */
  saveRows(day: string, revision: number, rows: readonly EditedRow[]): HoldingDay {
    const draft = this.requireDraft(day, revision)
    const saved = rows.flatMap((row) => {
      const known = draft.rows.find(({ name }) => name === row.name)
      return known ? withAnswers(known, row) : []
    })
    const changed = this.saveDraft(day, joinRows([], saved), draft)
    if (saved.length === 0) this.docs.remove(HOLDING_DAY, DRAFT + day)
    return changed
  }

  confirm(day: string, revision: number, decisions: readonly AbsentDecision[]): Required<HoldingDayAnswer> {
    const draft = this.requireDraft(day, revision)
    const absent = this.absentOf(draft)
    const isDecided = absent.every(({ symbol }) => decisions.some((decision) => decision.symbol === symbol))
    if (!isComplete({ ...draft, absent }) || !isDecided) throw new Failure('REVIEW_WORKFLOW_BAD_INPUT')
    const isHeld = ({ symbol }: HoldingDayAbsentItem) => decisions.some((own) => own.symbol === symbol && own.isHeld)
    const [before, earlier] = [this.recordBefore(day), this.confirmedOf(day)]
    const kept = absent.filter(isHeld).map(({ symbol, name, quantity, cost }): StoredRow => {
      const known = rowOf(earlier, symbol)
      return known ? { ...known, isEarlier: true } : { symbol, name, quantity, cost, isKept: true }
    })
    const rows = [...draft.rows, ...kept].map((row) => withHistory(row, day, rowOf(before, row.symbol)))
    const diff = compareDays(before?.rows ?? [], rows, earlier)
    const last = earlier ?? before
    const hasSameFigures = (symbol: string) => isSameFigures(rowOf(last, symbol), rowOf({ rows }, symbol))
    const confirmed: StoredHoldingDay = {
      ...draft,
      rows,
      diff,
      overruled: last?.overruled?.filter(hasSameFigures),
      revision: this.nextRevision(draft),
      confirmedAt: this.now(),
    }
    this.docs.put<StoredHoldingDay>(HOLDING_DAY, day, confirmed)
    this.docs.remove(HOLDING_DAY, DRAFT + day)
    return { day: this.toShown(confirmed), diff, previousDay: before?.day ?? null }
  }

  /** The user has compared the record with the ledger, and in these positions the ledger is right. */
  overrule(day: string, revision: number, symbols: readonly string[]): HoldingDay {
    const confirmed = this.confirmedOf(day)
    if (confirmed?.revision !== revision) throw new Failure('REVIEW_WORKFLOW_CONFLICT')
    const overruled = [...new Set([...(confirmed.overruled ?? []), ...symbols])]
    this.docs.put<StoredHoldingDay>(HOLDING_DAY, day, { ...confirmed, overruled })
    return this.toShown({ ...confirmed, overruled })
  }

  private saveDraft(
    day: string,
    rows: StoredRow[],
    { isCut, sold, foreign = [] }: Pick<StoredHoldingDay, 'isCut' | 'sold' | 'foreign'>,
  ): HoldingDay {
    const revision = this.nextRevision(this.draftOf(day) ?? this.confirmedOf(day))
    const draft: StoredHoldingDay = { day, revision, rows, isCut, sold, foreign: [...new Set(foreign)] }
    this.docs.put(HOLDING_DAY, DRAFT + day, draft)
    return this.toShown(draft)
  }

  /** Never used twice, also not after the ledger was cleared. */
  private nextRevision(stored: StoredHoldingDay | undefined): number {
    return Math.max(this.now(), (stored?.revision ?? 0) + 1)
  }

  private toShown(stored: StoredHoldingDay): HoldingDay {
    const { day, revision, rows, isCut, foreign = [], confirmedAt, overruled } = stored
    const isDraft = confirmedAt === undefined
    return {
      day,
      revision,
      status: isDraft ? 'draft' : 'confirmed',
      rows: rows.map(({ given: _given, ...row }) => row),
      issues: [
        ...(isDraft && isCut ? [{ code: 'maybe_cut' as const, text: this.texts.cut }] : []),
        ...(foreign.length > 0 ? [{ code: 'foreign' as const, text: this.texts.foreign(foreign) }] : []),
      ],
      absent: isDraft ? this.absentOf(stored) : [],
      ...(confirmedAt && { confirmedAt, overruled }),
    }
  }

  /** Positions of the last record that this one lacks. The user says whether they were sold. */
  private absentOf({ day, rows, sold = [] }: StoredHoldingDay): HoldingDayAbsentItem[] {
    const last = this.lastConfirmedDay(day)
    if (!last) return []
    const shown = new Set(rows.map(({ symbol }) => symbol))
    return this.confirmedOf(last)!.rows.flatMap(({ symbol, name = '', quantity = 0, cost = 0, isKept, isEarlier }) => {
      if (!symbol || shown.has(symbol)) return []
      // What was recorded earlier that day, or kept, may stand on another page or in the list of another broker.
      const isElsewhere = (isKept || isEarlier || last === day) && !sold.includes(symbol)
      return { symbol, name, quantity, cost, from: isElsewhere ? 'snapshot' : 'shot', lastDay: last }
    })
  }

  private requireDraft(day: string, revision: number): StoredHoldingDay {
    const draft = this.draftOf(day)
    if (draft?.revision !== revision) throw new Failure('REVIEW_WORKFLOW_CONFLICT')
    return draft
  }

  private recordBefore(day: string): StoredHoldingDay | undefined {
    const before = this.confirmedDays().findLast((own) => own < day)
    return before ? this.confirmedOf(before) : undefined
  }

  private confirmedDays(): string[] {
    const keys = this.docs.keys(HOLDING_DAY).filter((key) => !key.startsWith(DRAFT))
    return keys.toSorted()
  }

  private confirmedOf(day: string): StoredHoldingDay | undefined {
    return this.docs.get<StoredHoldingDay>(HOLDING_DAY, day)?.body
  }

  private draftOf(day: string): StoredHoldingDay | undefined {
    return this.docs.get<StoredHoldingDay>(HOLDING_DAY, DRAFT + day)?.body
  }
}

function rowOf(stored: Pick<StoredHoldingDay, 'rows'> | undefined, symbol: string | undefined): StoredRow | undefined {
  return stored?.rows.find((row) => row.symbol === symbol)
}

/** Also when neither record has the position. */
function isSameFigures(one: StoredRow | undefined, other: StoredRow | undefined): boolean {
  return one?.quantity === other?.quantity && one?.cost === other?.cost
}

function withAnswers(known: StoredRow, { symbol, title, quantity, cost }: EditedRow): StoredRow {
  const answers = { symbol, quantity, cost }
  const given = ANSWERED.filter((field) => answers[field] !== undefined && answers[field] !== known[field])
  if (given.includes('symbol') && !title) throw new Failure('REVIEW_WORKFLOW_BAD_INPUT')
  const isOpen = (field: string) => !given.some((own) => own === field)
  const missing = known.missing?.filter(isOpen) ?? []
  const { candidates, symbolSource, ...rest } = known
  return {
    ...rest,
    ...Object.fromEntries(given.map((field) => [field, answers[field]])),
    ...(isOpen('symbol') ? { candidates, symbolSource } : { name: title }),
    missing: missing.length > 0 ? missing : undefined,
    conflict: known.conflict?.filter(({ field }) => isOpen(field)),
    given: [...new Set([...(known.given ?? []), ...given])],
  }
}

function withHistory(row: StoredRow, day: string, before: StoredRow | undefined): StoredRow {
  const isChanged = before?.quantity !== row.quantity
  const { missing: _missing, candidates: _candidates, ...settled } = row
  return {
    ...settled,
    firstAt: before?.firstAt ?? day,
    changedAt: isChanged ? day : (before?.changedAt ?? day),
  }
}

/** What an earlier record of the same day had is cleared, too, when it is gone. */
function compareDays(
  before: readonly StoredRow[],
  now: readonly StoredRow[],
  earlier: StoredHoldingDay | undefined,
): HoldingDayDiff {
  const diff: HoldingDayDiff = { added: [], cleared: [], increased: [], reduced: [], costChanged: [] }
  for (const { symbol = '', quantity = 0, cost } of now) {
    const old = before.find((row) => row.symbol === symbol)
    const { quantity: from = 0 } = old ?? {}
    if (!old) diff.added.push({ symbol })
    else if (quantity > from) diff.increased.push({ symbol, from, to: quantity })
    else if (quantity < from) diff.reduced.push({ symbol, from, to: quantity })
    else if (cost !== old.cost) diff.costChanged.push({ symbol })
  }
  const known = [...before, ...(earlier?.rows ?? []), ...(earlier?.diff?.cleared ?? [])]
  for (const { symbol = '', name = '', quantity = 0, cost = 0 } of known) {
    const isListed = [...now, ...diff.cleared].some((row) => row.symbol === symbol)
    if (!isListed) diff.cleared.push({ symbol, name, quantity, cost })
  }
  return diff
}

function summarize({ day, rows, diff }: StoredHoldingDay): HoldingDayPage['items'][number] {
  const values = rows.map(({ marketValue, quantity = 0, price }) => marketValue ?? quantity * (price ?? NaN))
  const marketValue = values.reduce((sum, value) => sum + value, 0)
  return {
    day,
    count: rows.length,
    marketValue: Number.isNaN(marketValue) ? null : marketValue,
    changes: {
      added: diff?.added.length ?? 0,
      cleared: diff?.cleared.length ?? 0,
      increased: diff?.increased.length ?? 0,
      reduced: diff?.reduced.length ?? 0,
    },
  }
}
