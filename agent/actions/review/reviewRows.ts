// How the rows of a review change are written and taken back. What a row touches is noted before. What it has done shows
// in the difference, so an interrupted change tells as much as a finished one.
import type { KitOutcome } from '#agent/actions/journal/createJournaledActionKit.ts'
import { t } from '#app/i18n/i18n.ts'
import { holdingIdentityOf } from '#features/holdings/adding/position.ts'
import { isLotBoundInstrument } from '#features/holdings/trades/tradeFields.ts'
import { isReviewCompleted, notesOf, review, workflowOf } from '#features/review/window/reviewDay.ts'
import { watchInputOf } from '#features/review/stocks/watching.ts'
import type { ActionItemResult } from '#packages/core/agent/actions/ActionReceipt.ts'
import { isDayOp, type ReviewOp } from '#packages/core/agent/actions/ReviewChange.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
import { isSameJson } from '#packages/core/records/isSameJson.ts'
import { withoutUndefined } from '#packages/core/records/withoutUndefined.ts'
import { defaultCurrencyOf, marketDateOf, type Holding } from '#packages/core/review/ledger/Holding.ts'
import { latestBegunTradeDate } from '#packages/core/markets/settledDays.ts'
import { openHoldingOf, openHoldingsOf } from '#packages/core/review/ledger/openHoldingOf.ts'
import { validateLedger } from '#packages/core/review/ledger/validateLedger.ts'
import type { NoteKey } from '#packages/core/review/records/ReviewDay.ts'
import type { BattlePlanItem } from '#packages/core/review/records/ReviewWorkflow.ts'
import { reviewSymbolKey, type WatchItem } from '#packages/core/review/records/watchItems.ts'
import { countsInReview } from '#packages/core/review/reviewMarkets.ts'
import { isSignedIn } from '#services/auth/credentials.ts'
import { presentReviewDay, type DayAddress } from '#state/review/fieldsOnDay.ts'
import { applyBookSnapshot } from '#state/review/ledger/applyBookSnapshot.ts'
import { flushPendingNoteEdits } from '#state/review/pendingNoteEdits.ts'
import { sendOwedReview } from '#state/review/useReviewWorkspaceStore.ts'
import type { ReviewOpPlan } from './planReviewOp.ts'

/** A record of the review, as it was or is. */
type Target =
  | ({ kind: 'watch'; symbol: string; state: WatchItem | null } & DayAddress)
  | ({ kind: 'battle'; symbol: string; state: BattlePlanItem | null } & DayAddress)
  | ({ kind: 'memo'; state: string } & DayAddress)
  | ({ kind: 'note'; step: NoteKey; line: string; state: string } & DayAddress)
  | { kind: 'holding'; id: string; state: Holding | null }

export interface ReviewRowBefore {
  /** What becomes of the row if its targets change. Without targets it is decided already. */
  result: ActionItemResult
  targets: Target[]
}

interface Change {
  index: number
  before: Target
  /** The marks by which a later change of the user shows. */
  left: unknown
}

export type ReviewUndo = Change[]

interface Row {
  index: number
  op: ReviewOp
  plan: ReviewOpPlan
  stock: StockInfo | undefined
  actionId: string
  day: OpenDay
  /** The positions that earlier rows of the change write. */
  written: Set<string>
}

type OpenDay = DayAddress & { isWritable: boolean }

interface PreparedRow {
  before: ReviewRowBefore
  write?: () => void
}

/**
 * Loads the day that a change writes into, whatever day the review's window shows: the present one of the market
 * that the open window is on, else of the first one. Tells whether a change that was made for `date` may still be written.
 */
export async function openReview(date: string): Promise<OpenDay> {
  const { isOpen, reviewMarket } = review()
  const market = isOpen ? reviewMarket : presentReviewDay().market
  const day = { date: latestBegunTradeDate(Date.now(), market), market }
  await loadDay(day)
  // Whatever market the window is on, the day of the change is that of the edition's first one.
  return { ...day, isWritable: date === presentReviewDay().date && !isReviewCompleted(onDay(day)) }
}

/** Loads the day that a change has written into, to compare or to restore it. */
export async function reopenReview(targets: readonly Target[]): Promise<void> {
  await loadDay(targets.find((target) => 'date' in target) ?? presentReviewDay())
}

async function loadDay({ date, market }: DayAddress): Promise<void> {
  flushPendingNoteEdits()
  if (!isSignedIn()) return
  const isLoaded = await review().hydrateFromCloud({ date, market })
  if (!isLoaded || review().cloudError) throw new Error(t('chartAgent.reviewChange.syncFailed'))
}

function onDay(day: DayAddress) {
  return review().onDay(day)
}

/** Works out what a row writes. Nothing has changed yet. */
export function prepareRow(row: Row): PreparedRow {
  const { index, op, plan, day, stock } = row
  if (!plan.selected) return decided(index, 'skipped', 'not_selected')
  if (plan.blocker) return decided(index, 'failed', plan.blocker)
  if (plan.instrument && !stock) return decided(index, 'failed', 'symbol_unresolved')
  if (isDayOp(op) && !day.isWritable) return decided(index, 'failed', 'review_completed')
  const isTaken = !stock || countsInReview(day.market, stock.market)
  if (!isTaken && ['add_watch', 'set_battle_item', 'add_holding'].includes(op.op)) {
    return decided(index, 'failed', 'review_market_unsupported')
  }
  return isDayOp(op) ? prepareDayRow(row) : prepareHoldingRow(row)
}

function prepareDayRow({ index, op, plan, stock, day: { date, market } }: Row): PreparedRow {
  const day = { date, market }
  const symbol = stock ? toQualifiedCode(stock) : ''
  const watch = (): Target => ({ kind: 'watch', symbol, ...day, state: watchItemOf(symbol, day) })
  const battle = (): Target => ({ kind: 'battle', symbol, ...day, state: battleItemOf(symbol, day) })
  const prepared = (targets: Target[], write: () => void): PreparedRow => {
    return { before: { result: appliedResult(index, plan), targets }, write }
  }
  switch (op.op) {
    case 'add_watch': {
      if (watchItemOf(symbol, day)) return decided(index, 'skipped', 'already_in_watch')
      return prepared([watch()], () =>
        onDay(day).upsertWatchItem(watchInputOf(stock!, 'manual', withoutUndefined({ note: op.note }))),
      )
    }
    case 'remove_watch':
      if (!watchItemOf(symbol, day)) return decided(index, 'skipped', 'not_in_watch')
      return prepared([watch()], () => onDay(day).removeWatchItem(symbol))
    case 'set_battle_item': {
      const { stance, priceLevel, condition, reason } = op
      const plan = withoutUndefined({ stance, priceLevel, condition, reason, name: stock!.name, market: stock!.market })
      const [watched, planned] = [watchItemOf(symbol, day), battleItemOf(symbol, day)]
      if (watched && planned && isSameJson({ ...planned, ...plan }, planned)) return decided(index, 'applied')
      return prepared([watch(), battle()], () => {
        if (!watchItemOf(symbol, day)) onDay(day).upsertWatchItem(watchInputOf(stock!, 'manual'))
        onDay(day).upsertBattlePlanItem(symbol, plan)
      })
    }
    case 'remove_battle_item':
      if (!battleItemOf(symbol, day)) return decided(index, 'skipped', 'battle_item_missing')
      return prepared([battle()], () => onDay(day).removeBattlePlanItem(symbol))
    case 'set_battle_memo': {
      const [text, state] = [op.text ?? '', memoOf(day)]
      if (text === state) return decided(index, 'applied')
      return prepared([{ kind: 'memo', ...day, state }], () => onDay(day).setBattleMemo(text))
    }
    default: {
      const [step, line] = [op.step!, op.text!]
      const state = notesOf(onDay(day))[step]
      return prepared([{ kind: 'note', step, line, ...day, state }], () => onDay(day).appendNote(step, line))
    }
  }
}

function prepareHoldingRow({ index, op, plan, stock, actionId, written }: Row): PreparedRow {
  const { holdingId, expectedRevision } = plan.seen
  // Of several accounts, the answer means the one that it has named.
  const accounts = stock ? openHoldingsOf(review().holdings, stock) : []
  const held = accounts.find(({ id }) => id === holdingId) ?? accounts[0] ?? null
  if (op.op !== 'add_holding' && !held) return decided(index, 'skipped', 'holding_missing')
  // Whoever has traded since the answer would lose that.
  const isAsAnswered = held ? held.id === holdingId && (held.revision ?? 1) === expectedRevision : !holdingId
  // Both rows would start from the same figures, so the second would undo the first.
  const symbol = toQualifiedCode(stock!)
  const mayWrite = isAsAnswered && !written.has(symbol)
  const next = op.op === 'remove_holding' ? undefined : holdingAfter(op, plan, stock!, held)
  const figures = next && { quantity: next.quantity, avgCost: next.avgCost }
  const result = { ...appliedResult(index, plan), ...figures }
  if (held && next && needsOtherPurchaseDate(plan, held, next)) return decided(index, 'failed', 'holding_date_recorded')
  // Asked for the same position twice, an answer may not know yet what the one before it has written.
  if (held && next && isSameJson(next, held)) return { before: { result, targets: [] } }
  if (!mayWrite) return decided(index, 'failed', 'review_changed')
  written.add(symbol)

  const id = held?.id ?? `h-${actionId}-${index}`
  const targets: Target[] = [{ kind: 'holding', id, state: held }]
  if (op.op === 'remove_holding') return { before: { result, targets }, write: () => review().deleteHolding(id) }
  if (!next) return decided(index, 'failed', 'holding_number_missing')
  return { before: { result, targets }, write: () => review().upsertHolding({ ...next, id }) }
}

/** Only an opening entry takes a new date. A recorded purchase is the user's to edit. */
function needsOtherPurchaseDate({ buyDate }: ReviewOpPlan, held: Holding, { trades }: Holding): boolean {
  return Boolean(buyDate) && buyDate !== held.buyDate && trades.every(({ kind }) => kind !== 'opening')
}

/** The holding with the row's figures. Undefined when the ledger doesn't allow them. */
function holdingAfter(op: ReviewOp, plan: ReviewOpPlan, stock: StockInfo, held: Holding | null): Holding | undefined {
  const quantity = plan.quantity ?? held?.quantity ?? 0
  const avgCost = plan.avgCost ?? held?.avgCost ?? 0
  if (!(quantity > 0 && avgCost > 0) || (isLotBoundInstrument(stock) && !Number.isInteger(quantity))) return undefined
  const today = marketDateOf(Date.now(), stock.market)
  const { holding } = applyBookSnapshot({
    existing: held,
    identity: { ...holdingIdentityOf(stock), currency: held?.currency ?? defaultCurrencyOf(stock.market) },
    quantity,
    avgCost,
    date: held ? today : (plan.buyDate ?? today),
    source: op.source === 'image' ? 'screenshot' : 'manual',
  })
  const hasNewStart = held && plan.buyDate && plan.buyDate !== held.buyDate
  const trades = hasNewStart
    ? holding.trades.map((trade) => (trade.kind === 'opening' ? { ...trade, date: plan.buyDate! } : trade))
    : holding.trades
  if (validateLedger(trades, today)) return undefined
  const { stopLoss, targetPrice } = plan
  return withoutUndefined<Holding>({
    ...holding,
    ...(hasNewStart && { buyDate: plan.buyDate! }),
    trades,
    stopLoss: stopLoss ?? holding.stopLoss,
    targetPrice: targetPrice ?? holding.targetPrice,
    thesis: op.thesis ?? holding.thesis,
  })
}

/** The next answer may come within seconds, and its service reads what stands there by then. */
export async function writeRows(rows: readonly PreparedRow[]): Promise<void> {
  for (const { write } of rows) write?.()
  await sendOwedReview()
}

/** Tells from how the records were, and how they are now, what the change has done. */
export function tellRows(rows: readonly ReviewRowBefore[]): KitOutcome<ReviewUndo> {
  const local: ReviewUndo = []
  const results = rows.map(({ result, targets }) => {
    const changes = targets.flatMap((before): Change[] => {
      const left = marksOf(now(before))
      return isSameJson(left, marksOf(before)) ? [] : [{ index: result.index, before, left }]
    })
    if (targets.length > 0 && changes.length === 0) {
      return { index: result.index, status: 'failed' as const, errorCode: 'sync_failed' }
    }
    local.push(...changes)
    return result
  })
  return { results, ...(local.length > 0 && { local }) }
}

/** Takes back what is still as the change has left it. Returns the rows that the user has changed since. */
export function undoRows(changes: ReviewUndo): number[] {
  const planned = stocksPlannedSince(changes)
  const refused = changes.toReversed().filter(({ before, left }) => {
    const marks = marksOf(now(before))
    // Two rows can have written the same record, which the first undo has brought back for both.
    if (isSameJson(marks, marksOf(before))) return false
    if (before.kind === 'watch' && !before.state && planned.has(before.symbol)) return true
    const mayRevert = before.kind === 'note' || isSameJson(marks, left)
    return !(mayRevert && restore(before))
  })
  if (refused.length === changes.length) throw new Error(t('chartAgent.reviewChange.undoChanged'))
  return [...new Set(refused.map(({ index }) => index))]
}

/** The stocks whose plan the user has written since. The plan shows only what is watched, so it would go with them. */
function stocksPlannedSince(changes: ReviewUndo): Set<string> {
  const written = new Map(
    changes.flatMap(({ before, left }) => (before.kind === 'battle' ? [[before.symbol, left] as const] : [])),
  )
  const symbols = changes.flatMap(({ before }) => {
    if (before.kind !== 'watch') return []
    const { symbol } = before
    const plan = battleItemOf(symbol, before)
    if (!plan) return []
    const isUsers = written.has(symbol)
      ? !isSameJson(marksOf({ ...before, kind: 'battle', state: plan }), written.get(symbol))
      : plan.updatedAt >= (watchItemOf(symbol, before)?.updatedAt ?? Infinity)
    return isUsers ? [symbol] : []
  })
  return new Set(symbols)
}

function restore(before: Target): boolean {
  switch (before.kind) {
    case 'watch':
      if (!before.state) onDay(before).removeWatchItem(before.symbol)
      else onDay(before).upsertWatchItem(before.state)
      return true
    case 'battle':
      if (!before.state) onDay(before).removeBattlePlanItem(before.symbol)
      else
        onDay(before).upsertBattlePlanItem(before.symbol, {
          priceLevel: '',
          condition: '',
          reason: '',
          ...before.state,
        })
      return true
    case 'memo':
      onDay(before).setBattleMemo(before.state)
      return true
    case 'note':
      return removeNoteLine(before)
    case 'holding':
      return restoreHolding(before)
  }
}

/** What else the user has written into the note since stays. */
function removeNoteLine({ step, line, ...day }: Extract<Target, { kind: 'note' }>): boolean {
  const lines = notesOf(onDay(day))[step].split('\n')
  const index = lines.findLastIndex((other) => other.trim() === line.trim())
  if (index >= 0) onDay(day).updateNote(step, lines.toSpliced(index, 1).join('\n'))
  return index >= 0
}

/** The user may have added a removed position again. Brought back beside that one, it would be held and counted twice. */
function restoreHolding({ id, state }: Extract<Target, { kind: 'holding' }>): boolean {
  if (!state) {
    review().deleteHolding(id)
    return true
  }
  const { holdings } = review()
  const { symbol: code, market, stopLoss, targetPrice } = state
  const isOpenAmong = (some: readonly Holding[]) => openHoldingOf(some, { code, market }) !== null
  const own = holdings.filter((other) => other.id === id)
  const others = holdings.filter((other) => other.id !== id && bookOf(other) === bookOf(state))
  if (!isOpenAmong(own) && isOpenAmong(others)) return false
  review().updateHolding(id, { ...state, deletedAt: null, stopLoss, targetPrice } as Partial<Holding>)
  return true
}

/** One stock can be held in several currencies and accounts. */
function bookOf({ currency, market, accountName = '' }: Holding): string {
  return `${currency ?? defaultCurrencyOf(market)} ${accountName}`
}

/** The same record as it is now. */
function now(target: Target): Target {
  switch (target.kind) {
    case 'watch':
      return { ...target, state: watchItemOf(target.symbol, target) }
    case 'battle':
      return { ...target, state: battleItemOf(target.symbol, target) }
    case 'memo':
      return { ...target, state: memoOf(target) }
    case 'note':
      return { ...target, state: notesOf(onDay(target))[target.step] }
    case 'holding':
      return { ...target, state: review().holdings.find(({ id }) => id === target.id) ?? null }
  }
}

/** What a user changes in a record. Its times and its origin say nothing. */
function marksOf({ kind, state }: Target): unknown {
  if (!state || typeof state === 'string') return state
  if (kind === 'holding') return state.deletedAt ? 'deleted' : state.revision
  if (kind === 'watch') return [state.status, state.stage, state.note ?? '']
  if (kind !== 'battle') return undefined
  return [state.stance, state.priceLevel, state.condition, state.reason].map((text) => text ?? '')
}

function watchItemOf(symbol: string, day: DayAddress): WatchItem | null {
  const isMeant = (item: WatchItem) => reviewSymbolKey(item.symbol) === reviewSymbolKey(symbol)
  return workflowOf(onDay(day)).watchItems.find((item) => isMeant(item) && item.status !== 'removed') ?? null
}

function battleItemOf(symbol: string, day: DayAddress): BattlePlanItem | null {
  const isMeant = (item: BattlePlanItem) => reviewSymbolKey(item.symbol) === reviewSymbolKey(symbol)
  return workflowOf(onDay(day)).battlePlanItems.find(isMeant) ?? null
}

function memoOf(day: DayAddress): string {
  return workflowOf(onDay(day)).battleMemo ?? ''
}

function decided(index: number, status: 'applied' | 'skipped' | 'failed', errorCode?: string): PreparedRow {
  return { before: { result: { index, status, ...(errorCode && { errorCode }) }, targets: [] } }
}

function appliedResult(index: number, { edited, instrument }: ReviewOpPlan): ActionItemResult {
  return {
    index,
    status: 'applied',
    ...(edited && { edited }),
    ...(instrument && { instrumentId: instrument.instrumentId }),
  }
}
