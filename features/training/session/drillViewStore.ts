import { create } from 'zustand'
import type { Candle } from '#packages/core/bars/Candle.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { Listeners } from '#packages/core/lifetime/Listeners.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import type { TrainingRun } from '#packages/core/training/TrainingRun.ts'
import { DRILL_TIMEFRAMES, type DrillSessionView, type DrillStepResult } from '#packages/core/wire/drills.ts'
import { countTradingDays } from './barBuckets.ts'
import { invalidateDrillCache } from './drillFetch.ts'

/** Official questions are the same for everybody on their day. */
export type DrillKind = 'normal' | 'official'

interface DrillViewState {
  /** The chart that shows the question. */
  chartId: string | null
  kind: DrillKind
  view: DrillSessionView | null
  /** The session's bars as far as the page has them, from its first one. */
  bars: readonly Candle[]
}

const NO_VIEW: DrillViewState = { chartId: null, kind: 'normal', view: null, bars: [] }

const finished = new Listeners<[sessionId: string]>('finished question', createLogger('drillView'))
let mirrored: { view: DrillSessionView; run: TrainingRun } | undefined

/** The question that the drill service holds, as the service last described it. */
export const drillViewStore = create<DrillViewState>(() => NO_VIEW)

onStartFresh(clearDrillView)
onDrillFinished((reviewId) => invalidateDrillCache({ reviewId }))

export function clearDrillView(): void {
  drillViewStore.setState(NO_VIEW)
}

interface ApplyOptions {
  /** The bars at hand are not those that the view continues. */
  fresh?: boolean
  /** The view came with the record of a round. */
  hasRecord?: boolean
}

/** Returns the run of the view, or null when its bars leave a gap behind those at hand. Nothing is applied then. */
export function applyDrillView(
  chartId: string,
  view: DrillSessionView,
  { fresh = false, hasRecord = false }: ApplyOptions = {},
): TrainingRun | null {
  const shown = drillViewStore.getState()
  const isContinued = !fresh && shown.view?.id === view.id && shown.chartId === chartId
  const held = isContinued ? shown.bars : []
  const { from, items } = view.bars
  if (from > held.length) return null
  const bars = from === 0 ? items : items.length > 0 ? held.slice(0, from).concat(items) : held
  drillViewStore.setState({ chartId, kind: view.official ? 'official' : 'normal', view, bars })
  if (hasRecord || view.status === 'finished') finished.emit(view.id)
  return currentDrillRun()
}

/** The whole session of a step's answer, which may only say what has changed. Null when it builds on another state. */
export function mergeDrillStepDelta({ session, delta, receipts }: DrillStepResult): DrillSessionView | null {
  if (session.run) return session as DrillSessionView
  const held = drillViewStore.getState().view?.run
  if (!delta || held?.events.length !== delta.eventsBase || held.marks.length !== delta.marksBase) return null
  const run = {
    ...held,
    ...delta.state,
    events: held.events.concat(delta.appendEvents),
    marks: held.marks.concat(delta.appendMarks),
    receipts: { ...held.receipts, ...Object.fromEntries(receipts.map((receipt) => [receipt.commandId, receipt])) },
  }
  return { ...session, run }
}

/** Calls the listener with the session's id when a round has been recorded, or the question has ended. */
export function onDrillFinished(listener: (sessionId: string) => void) {
  return finished.add(listener)
}

/** The run as the service last knew it. The same object is returned until the view changes. */
export function currentDrillRun(): TrainingRun | null {
  const { view, bars } = drillViewStore.getState()
  if (!view) return null
  if (mirrored?.view !== view) {
    const { timeframe, priceScale, adjust, totalBars: sampleLength } = view
    const source = { symbol: questionSymbol(view), timeframe, candles: bars, priceScale, dataRevision: '1', adjust }
    mirrored = { view, run: { ...view.run, source: { ...source, sampleLength } } }
  }
  return mirrored.run
}

/** What stands on the chart in place of the instrument. */
export function questionSymbol({ questionNo, market, assetType }: DrillSessionView): StockInfo {
  return { code: `Q${questionNo}`, name: '', market, type: assetType, supportedIntervals: [...DRILL_TIMEFRAMES] }
}

/** A practice round keeps the run's id, but the page plays it alone. */
export function isServerDrillRun(run: TrainingRun | null): boolean {
  return !!run && run.mode !== 'practice' && run.id === drillViewStore.getState().view?.run.id
}

export interface DrillProgress {
  done: number
  total: number
  unit: 'days' | 'bars'
}

export function drillProgress(view: DrillSessionView, run: TrainingRun, bars: readonly Candle[]): DrillProgress {
  const { questionDays, startIndex, totalBars } = view
  if (questionDays > 0 && bars.length > 0) {
    const days = countTradingDays(
      { symbol: run.source.symbol, candles: bars },
      startIndex,
      Math.min(run.cursor, bars.length - 1),
    )
    return { done: Math.min(questionDays, days), total: questionDays, unit: 'days' }
  }
  const total = Math.max(0, totalBars - 1 - startIndex)
  return { done: clamp(run.cursor - startIndex, 0, total), total, unit: 'bars' }
}
