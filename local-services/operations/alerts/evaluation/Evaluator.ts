import { SERVICES, Turns } from '#local-services/http/turns.ts'
import { statusOn } from '#local-services/market/catalogue/Instrument.ts'
import type { MarketClock } from '#local-services/market/MarketClock.ts'
import { TICK_MS } from '#local-services/market/prices/DayPath.ts'
import type { SimulatedMarket } from '#local-services/market/SimulatedMarket.ts'
import type { Evaluation, StoredRule } from '#local-services/operations/alerts/storedAlerts.ts'
import { SerialQueue } from '#packages/core/lifetime/SerialQueue.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { DAY_MS } from '#packages/core/markets/zones/days.ts'
import { Feed } from './Feed.ts'
import { planRule } from './planRule.ts'
import { StrategyThread } from './StrategyThread.ts'
import { StrategyWatch } from './StrategyWatch.ts'
import { ConditionsWatch, type Hit, type RecordHit, type Watch } from './Watch.ts'

const MAX_CATCH_UP_MS = 7 * DAY_MS
/** Looking at the clock costs as much as checking a price rule, so a round does it once for so many instruments. */
const INSTRUMENTS_BETWEEN_LOOKS = 16
const SUSPENDED = 'panelExtras.alertCloud.note.suspended'

const log = createLogger('AlertEvaluator')

export interface Markets {
  market: SimulatedMarket
  clock: MarketClock
}

/** What the evaluator has stored. Both throw when that fails. */
export interface Outcomes {
  /** Returns the rule as the hit has left it. */
  recordHit(rule: StoredRule, hit: Hit, isOnce: boolean): StoredRule
  expire(rule: StoredRule, reason: string): void
}

interface WatchedInstrument {
  feed: Feed
  watches: Set<Watch>
}

/**
 * Checks the running rules of all users against the simulated markets. A round brings every rule up to the present
 * tick. Nothing but hits is stored: how a rule stood at any time can be read from the markets again, so after a stop
 * it only takes the time up to which it was checked.
 */
export class Evaluator {
  private readonly watches = new Map<string, Watch>()
  private readonly instruments = new Map<string, WatchedInstrument>()
  /** Strategies that wait for their thread. Rounds go on without them. */
  private readonly running = new Map<Watch, Promise<void>>()
  private readonly thread = new StrategyThread()
  private readonly rounds = new SerialQueue()
  private readonly ended = new AbortController()
  private waitingRound: Promise<void> | undefined
  private lastRoundMs = -Infinity

  constructor(
    private readonly markets: Markets,
    private readonly outcomes: Outcomes,
  ) {}

  /** The start of the markets' present tick. */
  get nowMs(): number {
    return Math.floor(this.markets.clock.now() / TICK_MS) * TICK_MS
  }

  /** Every running rule has been checked up to here. Undefined when none runs. */
  get checkedUntilMs(): number | undefined {
    let earliest = Infinity
    for (const watch of this.watches.values()) earliest = Math.min(earliest, watch.checkedUntilMs)
    return Number.isFinite(earliest) ? earliest : undefined
  }

  evaluationOf(ruleId: string): Evaluation | undefined {
    return this.watches.get(ruleId)?.evaluation
  }

  /** Takes a rule as it was just stored. A running rule goes on undisturbed unless it was armed anew. */
  follow(rule: StoredRule, checkedUntilMs = rule.armedAtMs): void {
    const watch = this.watches.get(rule.id)
    const isSame = watch?.rule.armedAtMs === rule.armedAtMs && watch.rule.storedAtMs === rule.storedAtMs
    if (isSame && rule.status === 'active' && watch.rule.version === rule.version) watch.rule = rule
    else if (rule.status === 'active') this.watch(rule, isSame ? watch.checkedUntilMs : checkedUntilMs)
    else if (watch) this.drop(watch)
  }

  /** Starts a round when a new tick has come. */
  pulse(): void {
    if (this.watches.size > 0 && this.nowMs !== this.lastRoundMs) void this.check()
  }

  /** Resolves after a round that began after this call. Strategies may still be running then. */
  check(): Promise<void> {
    return (this.waitingRound ??= this.rounds.run(async () => {
      this.waitingRound = undefined
      await this.round().catch((error) => this.ended.signal.aborted || log.error('A round of checks failed', error))
    }))
  }

  /** Like `check`, and also waits for the strategies. */
  async settle(): Promise<void> {
    await Promise.all(this.running.values())
    await this.check()
    await Promise.all(this.running.values())
  }

  dispose(): void {
    this.ended.abort()
    this.thread.dispose()
    this.watches.clear()
    this.instruments.clear()
  }

  private async round(): Promise<void> {
    const { nowMs } = this
    if (nowMs < this.lastRoundMs) for (const { rule } of Array.from(this.watches.values())) this.watch(rule, nowMs)
    this.lastRoundMs = nowMs
    const { day } = this.markets.market.catalogueAt(nowMs)
    const turns = new Turns(SERVICES, this.ended.signal)
    const failed: [Watch, unknown][] = []
    let count = 0
    for (const { feed, watches } of this.instruments.values()) {
      feed.horizonMs = nowMs
      const listing = statusOn(feed.instrument, day)
      for (const watch of watches) {
        if (watch instanceof StrategyWatch && this.running.has(watch)) continue
        try {
          const isFirst = watch.status === undefined
          watch.checkedUntilMs = Math.max(watch.checkedUntilMs, nowMs - MAX_CATCH_UP_MS)
          const untilMs = Math.min(nowMs, watch.plan.expiresAtMs)
          // A rule that is resumed after its last day gets no first check.
          const work = untilMs < watch.checkedUntilMs ? undefined : watch.advance(untilMs, turns)
          if (work && watch instanceof StrategyWatch) {
            this.runAside(watch, work)
            continue
          }
          if (work) await work
          this.conclude(watch, listing, nowMs)
          if ((isFirst || watch.readsBars || watch.status === 'matched') && turns.isOver) await turns.next('urgent')
        } catch (error) {
          this.ended.signal.throwIfAborted()
          failed.push([watch, error])
        }
      }
      if (++count % INSTRUMENTS_BETWEEN_LOOKS === 0 && turns.isOver) await turns.next('urgent')
    }
    // Not inside the loop, which would meet the renewed rule and fail on it without end.
    for (const [watch, error] of failed) this.fail(watch, error)
  }

  private runAside(watch: Watch, work: Promise<void>): void {
    const done = work.catch((error) => this.fail(watch, error)).finally(() => this.running.delete(watch))
    this.running.set(watch, done)
  }

  private conclude(watch: Watch, listing: ReturnType<typeof statusOn>, nowMs: number): void {
    if (listing === 'active' && nowMs < watch.plan.expiresAtMs) return
    if (!this.isCurrent(watch)) return
    if (nowMs >= watch.plan.expiresAtMs) this.outcomes.expire(watch.rule, 'expired')
    else if (listing === 'inactive') this.outcomes.expire(watch.rule, 'instrument_expired')
    else Object.assign(watch, { status: 'stale', message: SUSPENDED })
  }

  /** The rule goes on from before what failed, so a hit that could not be stored is found again. */
  private fail(watch: Watch, error: unknown): void {
    if (!this.isCurrent(watch)) return
    log.error(`The rule ${watch.rule.id} could not be checked`, error)
    this.watch(watch.rule, Math.max(watch.rule.armedAtMs, watch.checkedUntilMs - TICK_MS))
  }

  private readonly record: RecordHit = (watch, hit) => {
    // The rule may have been edited or deleted while its check waited for a turn or for the thread.
    if (!this.isCurrent(watch)) return false
    watch.rule = this.outcomes.recordHit(watch.rule, hit, watch.plan.isOnce)
    return this.isCurrent(watch)
  }

  private isCurrent(watch: Watch): boolean {
    return this.watches.get(watch.rule.id) === watch
  }

  private watch(rule: StoredRule, checkedUntilMs: number): void {
    const old = this.watches.get(rule.id)
    if (old) this.drop(old)
    const { market } = this.markets
    const plan = planRule(rule.content)
    const instrument = market.catalogueAt(this.nowMs).find(rule.instrumentId)
    if (!plan || !instrument) return

    const watched = this.instruments.get(rule.instrumentId) ?? {
      feed: new Feed(market, instrument),
      watches: new Set(),
    }
    // A rule may begin with the next tick, but not later: the markets' clock may have been set back.
    const place = [watched.feed, Math.min(checkedUntilMs, this.nowMs + TICK_MS), this.record] as const
    const watch =
      plan.kind === 'strategy'
        ? new StrategyWatch(
            (request) => this.thread.run(rule.owner, { ...request, seed: market.seed }),
            rule,
            plan,
            ...place,
          )
        : new ConditionsWatch(rule, plan, ...place)
    this.instruments.set(rule.instrumentId, watched)
    this.watches.set(rule.id, watch)
    watched.watches.add(watch)
  }

  private drop(watch: Watch): void {
    const { id, instrumentId } = watch.rule
    const { watches } = this.instruments.get(instrumentId)!
    this.watches.delete(id)
    watches.delete(watch)
    if (watches.size === 0) this.instruments.delete(instrumentId)
  }
}
