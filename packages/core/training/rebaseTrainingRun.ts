import type { Candle } from '#packages/core/bars/Candle.ts'
import { canonicalSymbolKey } from '#packages/core/instruments/canonicalSymbolKey.ts'
import { barCloseTime } from '#packages/core/markets/bar-grid/barCloseTime.ts'
import { lastIndexWhere } from '#packages/core/math/lastIndexWhere.ts'
import type { TrainingEvent, TrainingRun, TrainingSource } from './TrainingRun.ts'

/**
 * Expresses a run on the bars of another timeframe, for a user who switches it during a round. `target` is a run of the
 * same instrument on those bars, which are kept up to `limit`. Returns null when the two do not fit.
 */
export function rebaseTrainingRun(
  run: TrainingRun,
  target: TrainingRun,
  limit = sampleEndTime(run.source),
): TrainingRun | null {
  const { source } = run
  const isSameSeries =
    canonicalSymbolKey(source.symbol) === canonicalSymbolKey(target.source.symbol) &&
    source.adjust === target.source.adjust
  const cursorBar = source.candles[run.cursor]
  if (!isSameSeries || !cursorBar) return null

  const kept = target.source.candles.filter((bar, i) => i <= target.cursor || endOf(target.source, bar) <= limit)
  if (kept.length < 2) return null
  const cursor = Math.min(target.cursor, kept.length - 1)
  const indexAt = (time: number, priceCents?: number) =>
    Math.min(cursor, keptIndex(run, target, kept, time, priceCents))
  const timeAt = (time: number, priceCents?: number) => kept[indexAt(time, priceCents)]!.time

  const startIndex = indexAt(source.candles[run.startIndex]!.time)
  const entry = run.events.find((event) => isPricedFill(event) && event.kind === 'fill')
  const { position } = run
  const entryTime = entry?.time ?? source.candles[position?.entryIndex ?? 0]!.time
  return {
    ...run,
    source: { ...target.source, candles: kept, priceScale: source.priceScale },
    startIndex,
    cursor,
    windowTruncated: target.windowTruncated && kept.length === target.source.candles.length,
    events: run.events.map((event) => ({
      ...redateEvent(event, timeAt),
      time: timeAt(event.time, isPricedFill(event) ? event.priceCents : undefined),
    })),
    marks: run.marks.filter(({ time }) => time <= cursorBar.time).map((mark) => ({ ...mark, time: timeAt(mark.time) })),
    position: position && {
      ...position,
      entryIndex: Math.max(startIndex, indexAt(entryTime, entry?.priceCents)),
      ...(position.pendingExit && {
        pendingExit: { ...position.pendingExit, triggerTime: timeAt(position.pendingExit.triggerTime) },
      }),
    },
  }
}

/** Moves an event to other dates, with the one that its note may name. */
export function redateEvent(event: TrainingEvent, toTime: (time: number) => number): TrainingEvent {
  const { time, note } = event
  const redated = { ...event, time: toTime(time) }
  if (note?.kind !== 'limit_deferred') return redated
  return { ...redated, note: { ...note, triggerTime: toTime(note.triggerTime) } }
}

/** An entry or an exit by its level, whose price tells in which of several finer bars it happened. */
function isPricedFill({ kind, returnRate, priceCents, scale }: TrainingEvent): boolean {
  const isEntryOrTrigger = kind === 'trigger' || (kind === 'fill' && returnRate === undefined)
  return isEntryOrTrigger && priceCents !== undefined && scale === undefined
}

/** The kept bar for a time of the old run: of the finer bars within the old one, the first with the price, else the last. */
function keptIndex(
  { source }: TrainingRun,
  target: TrainingRun,
  kept: readonly Candle[],
  time: number,
  priceCents: number | undefined,
): number {
  const oldBar = source.candles[lastIndexWhere(source.candles.length, (i) => source.candles[i]!.time <= time)]
  const end = oldBar ? endOf(source, oldBar) : time
  const before = Math.max(
    0,
    lastIndexWhere(kept.length, (i) => kept[i]!.time <= time),
  )
  const first = kept[before]!.time >= time ? before : before + 1
  let last = first - 1
  while (last + 1 < kept.length && kept[last + 1]!.time < end && endOf(target.source, kept[last + 1]!) <= end) last++
  if (last < first) return before
  if (priceCents === undefined) return last

  const price = priceCents / source.priceScale
  const tolerance = 0.5 / source.priceScale
  for (let index = first; index <= last; index++) {
    const { high, low } = kept[index]!
    if (low - tolerance <= price && price <= high + tolerance) return index
  }
  return first
}

/** When the last bar ends. */
export function sampleEndTime(source: TrainingSource): number {
  const last = source.candles.at(-1)
  return last ? endOf(source, last) : -Infinity
}

function endOf({ symbol, timeframe }: TrainingSource, bar: Candle): number {
  return bar.endTime ?? barCloseTime(symbol, timeframe, bar.time)
}
