import { accountReturnAt, barCentsAt, referenceCents, returnOfMove, toCents } from './position.ts'
import type { TrainingEvent, TrainingPosition, TrainingRoundSummary, TrainingRun } from './TrainingRun.ts'

export interface TrainingRunMetrics {
  /** On the size of the trade. An open one counts as if it were closed at the cursor's close, without the fee. */
  returnRate: number
  /** On the whole account. Null for a round without a fill, which tells whether a question was traded at all. */
  accountReturnRate: number | null
  positionSize: number | null
  /** What the account loses if the open position is stopped now, against its entry. Null without a stop. */
  positionRiskRate: number | null
  closedTrades: number
  winRate: number | null
  maxFavorableExcursion: number | null
  maxAdverseExcursion: number | null
  holdingBars: number
  /** The largest fall of the account below its highest value in the round, as a fraction of that value. */
  maxDrawdown: number
  /** The result in multiples of what the trade risked at its entry. */
  realizedR: number | null
}

export function trainingRunMetrics(run: TrainingRun): TrainingRunMetrics {
  const { events, position, marks } = run
  const closings = events.filter(isClosing)
  const wins = closings.filter(({ returnRate }) => returnRate! > 0).length
  return {
    ...(position
      ? openReturns(run, position)
      : {
          returnRate: closings.at(-1)?.returnRate ?? 0,
          accountReturnRate: events.some(isEntry) ? marks.at(-1)!.returnRate : null,
        }),
    positionSize: position?.size ?? null,
    positionRiskRate: position && position.stopCents > 0 ? riskOf(position) : null,
    closedTrades: closings.length,
    winRate: closings.length > 0 ? wins / closings.length : null,
    ...tradeExcursions(run),
    maxDrawdown: maxDrawdownOf(marks.map((mark) => 1 + mark.returnRate)),
    realizedR: realizedR(run, closings),
  }
}

function openReturns(run: TrainingRun, position: TrainingPosition) {
  const accountReturnRate = accountReturnAt(position, referenceCents(run))
  return { returnRate: accountReturnRate / position.baseSize, accountReturnRate }
}

/** The best and the worst return that the price offered between entry and exit. */
export function tradeExcursions(
  run: TrainingRun,
): Pick<TrainingRunMetrics, 'maxFavorableExcursion' | 'maxAdverseExcursion' | 'holdingBars'> {
  const none = { maxFavorableExcursion: null, maxAdverseExcursion: null, holdingBars: 0 }
  const { events, source, cursor } = run
  const entry = events.find(isEntry)
  if (!entry?.priceCents || !entry.side) return none
  const indexOf = ({ time }: TrainingEvent) => source.candles.findIndex((bar) => bar.time === time)
  const entryIndex = indexOf(entry)
  if (entryIndex < 0) return none

  const exit = events.find((event) => isClosing(event) && event.time >= entry.time)
  const lastIndex = Math.min(exit ? indexOf(exit) : cursor, cursor)
  // A trade by hand begins at the close, even where that equals the open.
  const isEntryAtOpen =
    entry.fillBasis !== 'chart_close_simulation' &&
    toCents(source.candles[entryIndex]!.open, source.priceScale) === entry.priceCents
  const side = entry.side === 'buy' ? 'long' : 'short'
  let [best, worst] = [0, 0]
  for (let index = entryIndex; index <= lastIndex; index++) {
    const { open, high, low, close } = barCentsAt(run, index)
    const isWithinEntryBar = index === entryIndex && !isEntryAtOpen
    // After a triggered exit, the rest of its bar no longer concerned the trade.
    const prices =
      exit?.trigger && index === lastIndex
        ? [exit.priceCents!, ...(isWithinEntryBar ? [] : [open])]
        : isWithinEntryBar
          ? [close]
          : [high, low]
    for (const price of prices) {
      const gained = returnOfMove(side, entry.priceCents, price)
      best = Math.max(best, gained)
      worst = Math.min(worst, gained)
    }
  }
  const holdingBars = Math.max(1, lastIndex - entryIndex + 1)
  return { maxFavorableExcursion: best, maxAdverseExcursion: worst, holdingBars }
}

type RoundEnd = Pick<TrainingRoundSummary, 'endTime'>

/** The time of the last bar that these rounds have shown. */
export function revealedUntil(rounds: readonly RoundEnd[]): number {
  return Math.max(0, ...rounds.map(({ endTime }) => endTime))
}

export function summarizeTrainingRound(
  run: TrainingRun,
  earlierRounds: readonly RoundEnd[] = [],
): TrainingRoundSummary {
  const { id, source, startIndex, cursor, plan, haltReason } = run
  const startTime = (source.candles[startIndex] ?? source.candles[0])?.time ?? 0
  const isPractice = run.mode === 'practice' || startTime < revealedUntil(earlierRounds)
  const metrics = trainingRunMetrics(run)
  return {
    id,
    startTime,
    endTime: source.candles[cursor]?.time ?? startTime,
    side: plan?.side ?? null,
    returnRate: metrics.returnRate,
    accountReturnRate: metrics.accountReturnRate,
    realizedR: metrics.realizedR,
    maxFavorableExcursion: metrics.maxFavorableExcursion,
    maxAdverseExcursion: metrics.maxAdverseExcursion,
    holdingBars: metrics.holdingBars,
    maxDrawdown: metrics.maxDrawdown,
    closedTrades: metrics.closedTrades,
    haltReason,
    mode: isPractice ? 'practice' : run.mode,
    scored: !isPractice,
  }
}

/** The largest fall below an earlier peak, as a fraction of the peak. The account begins at 1. */
export function maxDrawdownOf(equity: readonly number[]): number {
  let [peak, drawdown] = [1, 0]
  for (const value of equity) {
    peak = Math.max(peak, value)
    drawdown = Math.max(drawdown, (peak - value) / peak)
  }
  return drawdown
}

function isClosing({ returnRate }: TrainingEvent): boolean {
  return returnRate !== undefined
}

function isEntry({ kind, returnRate }: TrainingEvent): boolean {
  return kind === 'fill' && returnRate === undefined
}

function riskOf({ side, size, units, stopCents }: NonNullable<TrainingRun['position']>): number {
  return Math.max(0, -size * returnOfMove(side, size / units, stopCents))
}

function realizedR({ plan, events }: TrainingRun, closings: readonly TrainingEvent[]): number | null {
  const entry = events.find(isEntry)
  if (!plan?.stopCents || !entry || closings.length === 0) return null
  const risk = -returnOfMove(plan.side, entry.priceCents!, plan.stopCents)
  if (risk <= 0) return null
  const gained = closings.reduce((sum, event) => sum + (event.accountReturnRate ?? event.returnRate!), 0)
  return gained / ((entry.size ?? plan.size ?? 1) * risk)
}
