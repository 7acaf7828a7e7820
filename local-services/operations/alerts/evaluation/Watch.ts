import type { Turns } from '#local-services/http/turns.ts'
import { TICK_MS } from '#local-services/market/prices/DayPath.ts'
import type { Evaluation, StoredRule } from '#local-services/operations/alerts/storedAlerts.ts'
import { DAY_MS, MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import type { AlertFill, EvaluationStatus } from '#packages/core/wire/alerts.ts'
import type { Condition } from './conditions.ts'
import { barsWithin, type Feed } from './Feed.ts'
import type { ConditionsPlan, RulePlan } from './planRule.ts'

/** A rule that is further behind has missed something: it goes by bars, and hits once at most. */
const MAX_LIVE_GAP_MS = MINUTE_MS

export interface Hit extends AlertFill {
  atMs: number
  reading: number
  /** Tells the hits of one moment apart. */
  ordinal?: number
  /** Everything up to here counts as checked once the hit is stored. */
  checkedUntilMs: number
}

/** Stores a hit, and returns whether the rule runs on. */
export type RecordHit = (watch: Watch, hit: Hit) => boolean

/** A running rule, and how far it has been checked. */
export abstract class Watch<Plan extends RulePlan = RulePlan> {
  /** Undefined until the first check. */
  status: EvaluationStatus | undefined
  message: string | undefined
  /** Its check can take long enough to need a look at the clock afterwards. */
  abstract readonly readsBars: boolean

  constructor(
    public rule: StoredRule,
    readonly plan: Plan,
    readonly feed: Feed,
    public checkedUntilMs: number,
    protected readonly record: RecordHit,
  ) {}

  get evaluation(): Evaluation | undefined {
    return this.status && { atMs: this.checkedUntilMs, status: this.status, message: this.message }
  }

  /** Brings the rule up to `untilMs`. It returns a promise only when that is long work. */
  abstract advance(untilMs: number, turns: Turns): Promise<void> | undefined

  protected hasMissed(untilMs: number): boolean {
    return untilMs - this.checkedUntilMs > MAX_LIVE_GAP_MS
  }

  /**
   * Only a hit of the present run counts. The distance counts in both directions, or a clock that was set back would
   * silence the rule.
   */
  protected isCoolingDown(atMs: number): boolean {
    const { lastHitMs, armedAtMs } = this.rule
    return lastHitMs !== undefined && lastHitMs >= armedAtMs && Math.abs(atMs - lastHitMs) < this.plan.cooldownMs
  }
}

/** Hits when its conditions, taken together, begin to hold. */
export class ConditionsWatch extends Watch<ConditionsPlan> {
  readonly readsBars = this.plan.conditions.some(({ timeframe }) => timeframe)
  /** Undefined while the check before could not tell. */
  private held: boolean | undefined
  /** The first condition that held at the last check. A hit reports its reading. */
  private leading: Condition | undefined

  advance(untilMs: number, turns: Turns): Promise<void> | undefined {
    if (this.status === undefined && this.readsBars) return this.readBars(turns).then(() => this.goOn(untilMs, turns))
    return this.goOn(untilMs, turns)
  }

  /** The first reading of a series is the slow one, and a rule may need five. */
  private async readBars(turns: Turns): Promise<void> {
    for (const { timeframe } of this.plan.conditions) {
      if (timeframe) this.feed.closedBars(timeframe, this.checkedUntilMs)
      if (turns.isOver) await turns.next()
    }
  }

  private goOn(untilMs: number, turns: Turns): Promise<void> | undefined {
    if (this.status === undefined && !this.begin(untilMs)) return undefined
    if (this.hasMissed(untilMs)) return this.catchUp(untilMs, turns)
    for (let atMs = this.checkedUntilMs + TICK_MS; atMs <= untilMs; atMs += TICK_MS) {
      if (this.check(atMs) && !this.hit(atMs, atMs)) break
    }
    return undefined
  }

  /** Learns how things stood where the rule goes on. Only a rule's very first check can hit. */
  private begin(untilMs: number): boolean {
    const { checkedUntilMs: atMs, rule } = this
    if (!this.check(atMs) || atMs !== rule.armedAtMs) return true
    return this.hasMissed(untilMs) ? this.hitAndSkip(atMs, untilMs) : this.hit(atMs, atMs)
  }

  /** Returns whether the rule hits at that time. */
  private check(atMs: number): boolean {
    const { conditions, logic } = this.plan
    let holding = 0
    let eager = 0
    let unknown = 0
    let happens = false
    for (const condition of conditions) {
      const verdict = condition.judge(this.feed, atMs, this.checkedUntilMs)
      if (verdict === 'unknown') unknown++
      else if (verdict !== 'no') {
        if (holding++ === 0) this.leading = condition
        if (condition.hitsAtOnce) eager++
        happens ||= verdict === 'happens'
      }
    }
    const needed = logic === 'AND' ? conditions.length : 1
    const holds = holding >= needed
    const begins = holds && (happens || (this.held === undefined ? eager >= needed : !this.held))
    const isWarming = conditions.length - unknown < needed
    this.held = isWarming ? undefined : holds
    this.status = isWarming ? 'warming' : holds ? 'matched' : 'ready_unmatched'
    this.checkedUntilMs = atMs
    return begins && !this.isCoolingDown(atMs)
  }

  /** To wait a day between two hits of a day's change means to be told once on each trading day. */
  protected override isCoolingDown(atMs: number): boolean {
    const { conditions, cooldownMs } = this.plan
    const isOnceADay = cooldownMs === DAY_MS && conditions.some(({ isOfDay }) => isOfDay)
    return super.isCoolingDown(atMs) && !(isOnceADay && this.feed.hasNewDay(atMs, this.rule.lastHitMs!))
  }

  private hit(atMs: number, checkedUntilMs: number): boolean {
    return this.record(this, { atMs, reading: this.leading!.read(this.feed, atMs), checkedUntilMs })
  }

  private hitAndSkip(atMs: number, untilMs: number): boolean {
    if (!this.hit(atMs, untilMs)) return false
    this.checkedUntilMs = untilMs
    this.check(untilMs)
    return true
  }

  private async catchUp(untilMs: number, turns: Turns): Promise<void> {
    for (const atMs of await this.momentsOfChange(untilMs, turns)) {
      if (this.check(atMs)) return void this.hitAndSkip(atMs, untilMs)
      if (turns.isOver) await turns.next()
    }
  }

  /**
   * The times at which a verdict can differ from the one before: each close of a bar, each auction and opening, and
   * every tick of the minutes whose high or low lies across a level. So a missed hit gets the time that it would have
   * had live.
   */
  private async momentsOfChange(untilMs: number, turns: Turns): Promise<number[]> {
    const { feed, checkedUntilMs: fromMs, plan } = this
    const moments = plan.conditions.flatMap(({ timeframe }) => (timeframe ? feed.closings(timeframe, fromMs) : []))
    const onQuote = plan.conditions.filter(({ sideOf }) => sideOf)
    let before = feed.quoteAt(fromMs)
    let lastEndMs = fromMs
    for (const bar of onQuote.length > 0 ? feed.bars('1m', untilMs, barsWithin(untilMs - fromMs, '1m') + 1) : []) {
      if (bar.endMs <= fromMs) continue
      if (bar.startMs > lastEndMs) {
        // An auction moves the quote before any bar does, and a new day starts its change and volume afresh.
        moments.push(feed.quoteAt(bar.startMs - TICK_MS).asOfMs, bar.startMs)
        before = feed.quoteAt(bar.startMs)
      }
      lastEndMs = bar.endMs
      const after = feed.quoteAt(Math.min(untilMs, bar.endMs - TICK_MS))
      const extremes = [bar.low, bar.high].map((last) => ({ ...after, last }))
      if (onQuote.some(({ sideOf }) => extremes.some((quote) => sideOf!(feed, quote) !== sideOf!(feed, before)))) {
        for (let atMs = bar.startMs; atMs < bar.endMs; atMs += TICK_MS) moments.push(atMs)
      }
      before = after
      if (turns.isOver) await turns.next()
    }
    moments.push(feed.quoteAt(untilMs).asOfMs, untilMs)
    return [...new Set(moments)].filter((atMs) => atMs > fromMs && atMs <= untilMs).sort((a, b) => a - b)
  }
}
