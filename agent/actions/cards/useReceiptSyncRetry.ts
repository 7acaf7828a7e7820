/*
 * Keeps one retry entry per turn whose receipt is still pending, and sends it again after growing
 * pauses. A change of the turns or of the journal runs `follow`, which adds and drops entries. A
 * timer then leads to `attempt`, which calls `resume` and judges by the turn itself whether that
 * has worked. A hidden page or another running command puts a try off, and a returning connection
 * starts the count over. `tell` hands the state to React when it differs from the last.
 */
import { useEffect, useEffectEvent, useState } from 'react'
import { journalRecords } from '#agent/actions/journal/JournalRecords.ts'
import type { ReceiptSync } from '#agent/actions/kinds/ActionKindSpec.ts'
import { actionViewOf } from '#agent/actions/kinds/actionKinds.ts'
import { MINUTE_MS, SECOND_MS } from '#packages/core/markets/zones/days.ts'
import type { Turn } from '#packages/core/agent/Turn.ts'
import { onNetworkBack, pageVisibility } from '#services/live/pageSignals.ts'

/** Who goes on failing has no connection, and the page hears when that is back. */
const DELAYS_MS = [3 * SECOND_MS, 15 * SECOND_MS, MINUTE_MS, 5 * MINUTE_MS]
const RETRIED_TURNS = 20

interface RetryEntry {
  attempts: number
  timer?: ReturnType<typeof setTimeout>
  running?: boolean
  waitingForVisible?: boolean
}

interface ReceiptSyncOptions {
  turns: readonly Turn[]
  enabled: boolean
  /** Another command runs, which a retry must not hold up. */
  isBusy(): boolean
  /** Sends the receipt of the turn's action again. It may fail. */
  resume(turn: Turn): Promise<void>
}

const NOTHING: ReadonlyMap<string, ReceiptSync> = new Map()

/** Sends again what the service doesn't know yet of the last answers' actions, and tells each card how that goes. */
export function useReceiptSyncRetry(options: ReceiptSyncOptions): ReadonlyMap<string, ReceiptSync> {
  const { turns, enabled } = options
  const [syncing, setSyncing] = useState(NOTHING)
  const [retries] = useState(() => new ReceiptRetries((next) => setSyncing(next)))
  // Effect events see the callbacks of the latest render, so a new `isBusy` or `resume` doesn't
  // subscribe again.
  const isBusy = useEffectEvent(() => options.isBusy())
  const resume = useEffectEvent((turn: Turn) => options.resume(turn))
  useEffect(() => {
    const follow = () =>
      retries.follow(enabled ? turns : [], { isBusy: () => isBusy(), resume: (turn) => resume(turn) })
    follow()
    return journalRecords.subscribe(follow)
  }, [retries, turns, enabled])
  useEffect(() => retries.start(), [retries])
  return syncing
}

type Means = Pick<ReceiptSyncOptions, 'isBusy' | 'resume'>

class ReceiptRetries {
  private readonly entries = new Map<string, RetryEntry>()
  private published = NOTHING
  private turns: readonly Turn[] = []
  private means: Means | undefined

  constructor(private readonly publish: (syncing: ReadonlyMap<string, ReceiptSync>) => void) {}

  start(): () => void {
    const releases = [
      pageVisibility.onChange(() => {
        if (!pageVisibility.isPageHidden()) this.attemptWaiting()
      }),
      onNetworkBack(() => this.startOver()),
    ]
    return () => {
      for (const release of releases) release()
      // This clears the timers. A try still under way ends later in `arm` or `drop`, which do
      // nothing without an entry.
      for (const id of this.entries.keys()) this.drop(id)
    }
  }

  follow(turns: readonly Turn[], means: Means): void {
    this.means = means
    this.turns = turns.slice(-RETRIED_TURNS)
    const pendingIds = new Set(this.turns.filter(isReceiptPending).map(({ id }) => id))
    // A running entry stays, because `attempt` still holds it and settles it afterwards.
    for (const [id, { running }] of this.entries) if (!running && !pendingIds.has(id)) this.drop(id)
    for (const id of pendingIds) {
      if (this.entries.has(id)) continue
      this.entries.set(id, { attempts: 0 })
      this.arm(id, 0)
    }
    this.tell()
  }

  private arm(id: string, step: number): void {
    const entry = this.entries.get(id)
    if (!entry) return
    clearTimeout(entry.timer)
    entry.timer = setTimeout(() => void this.attempt(id), DELAYS_MS[Math.min(step, DELAYS_MS.length - 1)])
  }

  private async attempt(id: string): Promise<void> {
    const entry = this.entries.get(id)
    const turn = this.turns.find((other) => other.id === id)
    if (!entry || entry.running || !turn || !this.means) return
    if (pageVisibility.isPageHidden()) {
      // No timer is left at this point, so this flag lets `attemptWaiting` take the try up once
      // the page shows.
      entry.waitingForVisible = true
      return
    }
    // Waits the same pause once more, without counting a try.
    if (this.means.isBusy()) return this.arm(id, entry.attempts)
    entry.running = true
    // A rejection is swallowed, since the outcome is read from the turn below.
    await this.means.resume(turn).catch(() => {})
    entry.running = false
    // After the first failure this is 1 and the next pause is 15 s. After the fourth it is 4, no
    // timer is set, and `tell` says `failed`.
    entry.attempts++
    // Looked up anew, because `follow` may have replaced the turns during the wait.
    const latest = this.turns.find((other) => other.id === id)
    if (!latest || !isReceiptPending(latest)) this.drop(id)
    else if (entry.attempts < DELAYS_MS.length) this.arm(id, entry.attempts)
    this.tell()
  }

  private attemptWaiting(): void {
    for (const [id, entry] of this.entries) {
      if (!entry.waitingForVisible) continue
      entry.waitingForVisible = false
      void this.attempt(id)
    }
  }

  /** What has failed for want of a connection is worth all its attempts again. */
  private startOver(): void {
    for (const [id, entry] of this.entries) {
      // The try under way keeps its count, and is not sent a second time beside itself.
      if (entry.running) continue
      clearTimeout(entry.timer)
      entry.attempts = 0
      void this.attempt(id)
    }
  }

  private drop(id: string): void {
    clearTimeout(this.entries.get(id)?.timer)
    this.entries.delete(id)
  }

  private tell(): void {
    const next = new Map<string, ReceiptSync>()
    for (const [id, { attempts }] of this.entries) next.set(id, attempts < DELAYS_MS.length ? 'syncing' : 'failed')
    // Without this comparison each change of the journal would set a new map and render again.
    const isSame = next.size === this.published.size && [...next].every(([id, sync]) => this.published.get(id) === sync)
    if (isSame) return
    this.published = next
    this.publish(next)
  }
}

/** What needs the user's decision is never settled by itself. */
function isReceiptPending(turn: Turn): boolean {
  if (!turn.action) return false
  const { receiptPending, recoveryRequired } = actionViewOf(turn)
  return receiptPending && !recoveryRequired
}
