/*
 * Sorts the script commands of one execution into new orders, exit brackets, ids to cancel and
 * rejections. A first pass records which entry ids the policy blocks or allows, so that a close or
 * an exit can tell even when it stands before its entry. A second pass handles the commands in
 * script order, where a cancel also takes back what the batch has gathered so far. Only then does
 * each remaining bracket learn whether an order of this batch may still open the entry it waits
 * for.
 */
import {
  ALL_ENTRIES,
  type PineCloseCommand,
  type PineExitCommand,
  type PineOrderCommand,
  type PineStrategyCommand,
} from '#packages/core/scripts/PineStrategyCommand.ts'
import type { StrategyRejection } from '#packages/core/scripts/StrategyExecutionReport.ts'
import type { PositionLedger } from '#pine/strategy/account/PositionLedger.ts'
import { oppositeOf } from '#pine/strategy/account/quantities.ts'
import type { StrategyPolicy } from '#pine/strategy/StrategyPolicy.ts'
import { hasTrigger, type ExitGroup } from './ExitGroup.ts'
import { isCancelledBy, mayOpen, type OrderBook } from './OrderBook.ts'
import { nextOrderId, type StrategyOrder } from './StrategyOrder.ts'

interface CommandBatch {
  orders: StrategyOrder[]
  exitGroups: ExitGroup[]
  /** Ids to cancel among what was registered before this batch. */
  cancels: string[]
  rejections: StrategyRejection[]
}

/** Turns the commands of one execution of the script into orders and brackets, by the direction that the host allows. */
export class OrderNormalizer {
  /**
   * Both sets outlive a call of `normalize` and only grow, so a close in a later batch still knows
   * that its entry was blocked. An id can be in both, when a script uses it for longs and shorts;
   * it then counts as allowed.
   */
  private readonly allowedEntryIds = new Set<string>()
  private readonly blockedEntryIds = new Set<string>()

  constructor(
    private readonly policy: StrategyPolicy,
    private readonly ledger: PositionLedger,
    private readonly book: OrderBook,
    private readonly noteWork: (count: number) => void,
  ) {}

  normalize(commands: readonly PineStrategyCommand[]): CommandBatch {
    const batch: CommandBatch = { orders: [], exitGroups: [], cancels: [], rejections: [] }
    for (const command of commands) {
      if (command.kind !== 'entry' && command.kind !== 'order') continue
      const ids = this.isBlocked(command) ? this.blockedEntryIds : this.allowedEntryIds
      ids.add(command.id)
    }
    for (const command of commands) {
      if (command.kind === 'close') this.normalizeClose(command, batch)
      else if (command.kind === 'exit') this.normalizeExit(command, batch)
      else if (command.kind === 'cancel') this.normalizeCancel(command.id, batch)
      else this.normalizeEntry(command, batch)
    }
    // This has to follow the loop, since an exit may come before its entry and a later cancel may
    // remove that entry. If "L" is the only opening order left, an exit from "L" gets true, one
    // from "S" false, and one that names no entry true.
    const openingIds = new Set(batch.orders.filter(mayOpen).map((order) => order.signalId))
    for (const group of batch.exitGroups) {
      group.awaitsEntry = group.fromEntryId === undefined ? openingIds.size > 0 : openingIds.has(group.fromEntryId)
    }
    return batch
  }

  private normalizeEntry(command: PineOrderCommand, batch: CommandBatch): void {
    const { id: signalId, barIndex, direction, qty, price: limitPrice, stop: stopPrice, ocaName, ocaType } = command
    const isOrder = command.kind === 'order'
    const isAgainstPolicy = this.isBlocked(command)
    // A blocked entry is kept while there may be a position for it to close, and carries the flag
    // `isAgainstPolicy`. A blocked `strategy.order` gets no such exception.
    if (isAgainstPolicy && (isOrder || !this.mayHaveToClose(batch))) {
      batch.rejections.push({ barIndex, signalId, phase: 'entry', reason: 'risk_direction_blocked' })
      return
    }
    // The two prices decide the type: stop 105 alone gives "stop", stop 105 with limit 106 gives
    // "stop_limit", and neither gives "market". The test against undefined lets a price of 0 count
    // as given.
    const hasLimit = limitPrice !== undefined
    const hasStop = stopPrice !== undefined
    batch.orders.push({
      id: nextOrderId(),
      signalId,
      type: hasStop ? (hasLimit ? 'stop_limit' : 'stop') : hasLimit ? 'limit' : 'market',
      direction,
      qty,
      limitPrice,
      stopPrice,
      state: hasStop ? 'pending' : 'active',
      createdBar: barIndex,
      isExit: false,
      isOrder,
      isAgainstPolicy,
      ocaName,
      ocaType,
    })
  }

  private normalizeClose({ id: signalId, barIndex, immediately }: PineCloseCommand, batch: CommandBatch): void {
    if (this.belongsToBlockedEntry(signalId)) return
    const fromEntryId = entryIdOf(signalId)
    const { positionDirection } = this.ledger
    // The quantity is what the ledger holds now. From flat, an entry and its close in one batch
    // therefore give an order and a `no_position` rejection.
    const qty = this.ledger.getEntryQty(fromEntryId)
    if (positionDirection === 'flat' || qty === 0) {
      batch.rejections.push({ barIndex, signalId, phase: 'close', reason: 'no_position' })
      return
    }
    batch.orders.push({
      id: nextOrderId(),
      signalId,
      type: 'market',
      direction: oppositeOf(positionDirection),
      qty,
      state: 'active',
      createdBar: barIndex,
      isExit: true,
      immediately,
      fromEntryId,
    })
  }

  private normalizeExit(command: PineExitCommand, batch: CommandBatch): void {
    const { fromId, barIndex, qty, qtyPercent, trailPoints, trailPrice, trailOffset } = command
    if (this.belongsToBlockedEntry(fromId)) return
    const group: ExitGroup = {
      fromEntryId: entryIdOf(fromId),
      exitId: command.id ?? '',
      profitTarget: command.profit,
      lossTarget: command.loss,
      profitPctTarget: command.profitPct,
      lossPctTarget: command.lossPct,
      takeProfitPrice: command.limitPrice,
      stopLossPrice: command.stopPrice,
      trailPoints,
      trailPrice,
      trailOffset,
      qty,
      qtyPercent,
      awaitsEntry: false,
    }
    // Unlike a close, a bracket isn't rejected here for want of an open position.
    if (hasTrigger(group)) batch.exitGroups.push(group)
    else batch.rejections.push({ barIndex, signalId: fromId, phase: 'close', reason: 'exit_without_triggers' })
  }

  /** A cancel reaches the commands before it in the batch, and none after it. */
  private normalizeCancel(id: string, batch: CommandBatch): void {
    this.noteWork(batch.orders.length + batch.exitGroups.length)
    batch.cancels.push(id)
    // Both lists are replaced, not changed in place, so a reference to `batch.orders` must not be
    // kept across a cancel.
    batch.orders = batch.orders.filter((order) => id !== ALL_ENTRIES && order.signalId !== id)
    batch.exitGroups = batch.exitGroups.filter((group) => !isCancelledBy(id, group, this.ledger))
  }

  private isBlocked({ direction }: PineOrderCommand): boolean {
    const allowed = this.policy.allowedEntryDirection
    // Only "long_only" blocks shorts; any value other than that and "both" blocks longs.
    return allowed !== 'both' && direction !== (allowed === 'long_only' ? 'long' : 'short')
  }

  /** Whether a position is open, or may be by the time that a blocked entry is reached. */
  private mayHaveToClose(batch: CommandBatch): boolean {
    return this.ledger.positionSize !== 0 || batch.orders.some(mayOpen) || this.book.pendingOrders.some(mayOpen)
  }

  /** Closing what was never allowed to open is no refusal worth reporting. */
  private belongsToBlockedEntry(id: string): boolean {
    // An id that still holds a quantity must pass, or the script's close would be dropped silently
    // while a trade is open.
    return this.blockedEntryIds.has(id) && !this.allowedEntryIds.has(id) && this.ledger.getEntryQty(id) === 0
  }
}

function entryIdOf(commandId: string): string | undefined {
  return commandId === ALL_ENTRIES ? undefined : commandId
}
