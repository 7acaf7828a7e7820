import { decimalSum } from '#packages/core/math/Decimal.ts'
import { ALL_ENTRIES } from '#packages/core/scripts/PineStrategyCommand.ts'
import type { AccountRules } from '#pine/strategy/account/AccountRules.ts'
import type { PositionLedger } from '#pine/strategy/account/PositionLedger.ts'
import { restOf } from '#pine/strategy/account/quantities.ts'
import { dropMisplacedPrices, hasTrigger, type ExitGroup } from './ExitGroup.ts'
import { collectOcaAffectedOrderIds, type StrategyOrder } from './StrategyOrder.ts'

/** What a partial bracket has done so far. It outlives the bracket, which scripts issue anew on every bar. */
interface ExitReservation {
  /** The bracket has sold its share of the trades up to this serial number. */
  lastServedTrade: number
  /** What the market didn't let it sell of that share. */
  unsoldQty: number
}

/**
 * The orders that wait and the brackets that stand, and when each of them leaves.
 *
 * A bracket covers the open trades of its entry id, or of the whole position. It may be issued before they exist, as
 * long as an entry that it covers waits, and it ends with them, so that an old stop never sells the next purchase. It
 * goes on only when it was issued together with an entry that is still to fill.
 */
export class OrderBook {
  /** The orders, in the order in which they were submitted. */
  pendingOrders: StrategyOrder[] = []
  exitGroups: ExitGroup[] = []
  private readonly reservations = new Map<string, ExitReservation>()

  constructor(
    private readonly ledger: PositionLedger,
    private readonly rules: AccountRules,
    private readonly noteWork: (count: number) => void,
  ) {}

  /** An order takes the place of those that wait under its id. */
  addOrders(orders: readonly StrategyOrder[]): void {
    const ids = new Set(orders.filter((order) => !order.isExit).map((order) => order.signalId))
    this.pendingOrders = [...this.pendingOrders.filter((order) => !ids.has(order.signalId)), ...orders]
  }

  removeOrder(order: StrategyOrder): void {
    this.pendingOrders = this.pendingOrders.filter((other) => other !== order)
  }

  cancelOcaSiblings(filled: StrategyOrder): void {
    const ids = collectOcaAffectedOrderIds(filled, this.pendingOrders)
    if (ids.size > 0) this.pendingOrders = this.pendingOrders.filter((order) => !ids.has(order.id))
  }

  /** A bracket takes the place of the one with its name, and goes on with that one's trailing stop. */
  mergeExitGroups(groups: readonly ExitGroup[]): void {
    for (const group of groups) {
      this.noteWork(this.exitGroups.length)
      const index = this.exitGroups.findIndex(
        (old) => old.exitId === group.exitId && old.fromEntryId === group.fromEntryId,
      )
      if (group.trailOffset !== undefined) group.trailHighWaterMark = this.exitGroups[index]?.trailHighWaterMark
      if (index < 0) this.exitGroups.push(group)
      else this.exitGroups[index] = group
    }
  }

  applyCancels(ids: readonly string[]): void {
    for (const id of ids) {
      this.noteWork(this.pendingOrders.length + this.exitGroups.length)
      this.pendingOrders = this.pendingOrders.filter((order) => id !== ALL_ENTRIES && order.signalId !== id)
      this.exitGroups = this.exitGroups.filter((group) => !isCancelledBy(id, group, this.ledger))
    }
  }

  /** Ends the brackets that were issued for an entry which was never placed, or which was refused or cancelled. */
  endIdleExitGroups(): void {
    if (this.exitGroups.length === 0) return
    const waiting = this.pendingOrders.filter(mayOpen)
    const waitingIds = new Set<string | undefined>(waiting.map((order) => order.signalId))
    if (waiting.length > 0) waitingIds.add(undefined)
    this.exitGroups = this.exitGroups.filter(
      (group) => waitingIds.has(group.fromEntryId) || this.isExitGroupApplicable(group),
    )
  }

  isExitGroupApplicable(group: ExitGroup): boolean {
    return this.ledger.getEntryQty(group.fromEntryId) > 0
  }

  /** What the bracket would sell now. A partial one sells its share of each entry fill once, and then nothing. */
  resolveExitQty(group: ExitGroup): number {
    const available = this.ledger.getEntryQty(group.fromEntryId)
    if (available === 0 || (group.qty ?? group.qtyPercent) === undefined) return available

    const { lastServedTrade = 0, unsoldQty = 0 } = this.reservations.get(nameOf(group)) ?? {}
    let owed = 0
    let bought = 0
    for (const trade of this.ledger.openTrades) {
      if (group.fromEntryId !== undefined && trade.entryId !== group.fromEntryId) continue
      if (trade.serial <= lastServedTrade) owed = unsoldQty
      else bought = decimalSum(bought, trade.filledQty)
    }
    const share = bought === 0 ? 0 : (group.qty ?? this.rules.percentOfQty(bought, group.qtyPercent!))
    return Math.min(available, decimalSum(owed, share))
  }

  /** Call before the fill is booked. A bracket that has sold all it wanted leaves, unless it awaits an entry. */
  consumeExitReservation(group: ExitGroup, wantedQty: number, filledQty: number): void {
    const unsoldQty = restOf(wantedQty, filledQty)
    this.reservations.set(nameOf(group), { lastServedTrade: this.ledger.openTrades.at(-1)!.serial, unsoldQty })
    if (unsoldQty === 0) this.endExitGroups([group])
  }

  /** Runs `book`, which books a fill, and ends the brackets whose trades that fill has closed. */
  trackFill(book: () => void, order?: StrategyOrder): void {
    const covering = this.exitGroups.filter((group) => this.isExitGroupApplicable(group))
    const sizeBefore = this.ledger.positionSize
    book()
    const isReversal = sizeBefore * this.ledger.positionSize < 0
    this.endExitGroups(covering.filter((group) => isReversal || !this.isExitGroupApplicable(group)))
    if (this.ledger.positionSize === 0) this.reservations.clear()
    if (order) this.startExitGroups(order)
  }

  /** The order has opened the position that these brackets waited for. */
  private startExitGroups(order: StrategyOrder): void {
    const position = this.ledger.openTrades.at(-1)
    const started = this.exitGroups.filter((group) => coversEntry(group, order))
    for (const group of started) {
      if (group.isInherited && position)
        dropMisplacedPrices(group, position.entryPrice, Math.sign(this.ledger.positionSize))
      group.awaitsEntry = group.isInherited = false
    }
    if (!started.every(hasTrigger)) this.exitGroups = this.exitGroups.filter(hasTrigger)
  }

  private endExitGroups(ended: readonly ExitGroup[]): void {
    if (ended.length === 0) return
    this.exitGroups = this.exitGroups.filter((group) => !ended.includes(group) || this.passOnToNextEntry(group))
  }

  /** Readies a bracket for the entry that it was issued with. Returns false when it has nothing left to wait for. */
  private passOnToNextEntry(group: ExitGroup): boolean {
    if (!group.awaitsEntry || !this.pendingOrders.some((order) => coversEntry(group, order))) return false
    group.trailHighWaterMark = undefined
    group.isInherited = group.fromEntryId === undefined
    return true
  }
}

function coversEntry({ fromEntryId }: ExitGroup, order: StrategyOrder): boolean {
  return mayOpen(order) && (fromEntryId === undefined || fromEntryId === order.signalId)
}

export function mayOpen(order: StrategyOrder): boolean {
  return !order.isExit && !order.isAgainstPolicy
}

/** Cancelling an entry's id is meant for a waiting order, and leaves an open trade its stop. */
export function isCancelledBy(id: string, group: ExitGroup, ledger: PositionLedger): boolean {
  return id === ALL_ENTRIES || id === group.exitId || (id === group.fromEntryId && ledger.getEntryQty(id) === 0)
}

function nameOf({ fromEntryId, exitId }: ExitGroup): string {
  return JSON.stringify([fromEntryId, exitId])
}
