/*
 * Turns bars into graded zones, newest last. The series are computed once, and the later steps
 * read them by bar index. `scanPhases` walks the bars in order and keeps the phases that score
 * enough, `merge` joins neighbours of the same action, and `phaseToZone` adds the figures. Decay
 * comes last, so the threshold, the merging and the figures all work with the score that the phase
 * earned.
 */
import {
  MAIN_FORCE_DEFAULT_PARAMS,
  type MainForceAction,
  type MainForceConfidence,
  type MainForceParams,
  type MainForceResult,
  type MainForceZone,
} from '#packages/core/analysis/MainForceResult.ts'
import type { BarColumns, Column } from '#packages/core/bars/BarColumns.ts'
import { sumIn } from '#packages/core/indicators/series/spans.ts'
import { roundTo } from '#packages/core/math/roundTo.ts'
import { overDefaults } from '#packages/core/records/overDefaults.ts'
import {
  averageTurnoverRate,
  computeSeries,
  highLowRange,
  measureBar,
  relativeVolume,
  type MainForceSeries,
} from './measures.ts'
import { scorePhase, type Phase } from './scorePhase.ts'
import { transition, type PhaseState } from './transition.ts'

const MIN_SCANNED_BARS = 10
/**
 * A phase that a change of state ends after fewer bars is neither scored nor remembered in the
 * history.
 */
const MIN_PHASE_BARS = 3
const LEAST_SCORE = { high: 78, medium: 63 }
/** A zone loses `loss` of its score for every `bars` bars since its end, down to `floor`. */
const DECAY = { bars: 20, loss: 0.05, floor: 0.5 }

type ScoredPhase = Omit<MainForceZone, 'confidence' | 'figures'>

/**
 * Reads the bars as the footprint of a large operator. A state machine (`transition`) cuts them into phases, each phase
 * is scored (`scorePhase`), and those that score high enough become zones. It keeps nothing between calls.
 */
export class MainForceCalculator {
  /** `turnoverRate` has one value for each bar, in percent. Without it no phase gets points for turnover. */
  calculate(
    bars: BarColumns,
    givenParams?: Partial<MainForceParams>,
    turnoverRate: Column = new Float64Array(),
  ): MainForceResult {
    const params = normalizeParams(givenParams)
    // The scan starts at bar `maPeriod`, so a period of 60 asks for at least 70 bars.
    if (bars.length < params.maPeriod + MIN_SCANNED_BARS) return { zones: [] }
    const series = computeSeries(bars, params, turnoverRate)
    const zones = merge(scanPhases(series, params), params.mergeGap).map((phase) => phaseToZone(series, phase))
    // Age counts from the last bar given, so the same zone scores lower once more bars have
    // arrived.
    return { zones: zones.map((zone) => applyTimeDecay(zone, bars.length)) }
  }
}

function normalizeParams(given: unknown): MainForceParams {
  const params = overDefaults(MAIN_FORCE_DEFAULT_PARAMS, given)
  // Periods serve as bar indexes and window lengths, so they must be whole and at least 1: 20.7
  // becomes 20 and 0.4 becomes 1.
  const whole = (period: number) => Math.max(1, Math.floor(period))
  return { ...params, maPeriod: whole(params.maPeriod), volumeMaPeriod: whole(params.volumeMaPeriod) }
}

function scanPhases(series: MainForceSeries, { maPeriod, scoreThreshold }: MainForceParams): ScoredPhase[] {
  const phases: ScoredPhase[] = []
  const history: MainForceAction[] = []
  let state: PhaseState = 'idle'
  let startIndex = maPeriod

  // Reads `state` and `startIndex` of the phase that is ending, so it must run before the loop
  // overwrites them.
  const finishPhase = (endIndex: number, barCount: number) => {
    if (state === 'idle' || barCount < MIN_PHASE_BARS) return
    const phase = { action: state, startIndex, endIndex }
    const score = scorePhase(series, phase, history)
    // Pushed after scoring, so that a phase does not see itself as its predecessor, and before the
    // threshold, so that a weak phase still counts as the predecessor of the next.
    history.push(state)
    // The sum is NaN if either close is. Such a phase could not give the figures their first and
    // last close.
    const hasCloses = Number.isFinite(series.close[startIndex]! + series.close[endIndex]!)
    if (score < scoreThreshold || !hasCloses) return
    const { high, low } = highLowRange(series, startIndex, endIndex)
    const volumeRatio = roundTo(relativeVolume(series, startIndex, endIndex), 2)
    phases.push({ ...phase, score, highPrice: high, lowPrice: low, volumeRatio })
  }

  for (let i = maPeriod; i < series.length; i++) {
    const next = transition(state, measureBar(series, i), i - startIndex)
    if (next === state) continue
    // Bar `i` already belongs to the next state. The old phase ends one bar earlier and is `i -
    // startIndex` bars long.
    finishPhase(i - 1, i - startIndex)
    state = next
    startIndex = i
  }
  finishPhase(series.length - 1, series.length - 1 - startIndex)
  return phases
}

/**
 * Expects the phases in order of time. Phases that touch are 1 apart, not 0, and a phase that
 * failed the threshold does not keep its neighbours from merging.
 */
function merge(phases: ScoredPhase[], gap: number): ScoredPhase[] {
  const merged: ScoredPhase[] = []
  for (const phase of phases) {
    const last = merged.at(-1)
    if (last?.action !== phase.action || phase.startIndex - last.endIndex > gap) {
      // A copy, because later merges write to it.
      merged.push({ ...phase })
      continue
    }
    const [a, b] = [lengthOf(last), lengthOf(phase)]
    // Weighted by length: 70 over 20 bars and 80 over 10 give 73. After a merge the length
    // includes the bars of the gap, so they weigh in the next one.
    last.score = Math.round((last.score * a + phase.score * b) / (a + b))
    last.volumeRatio = roundTo((last.volumeRatio * a + phase.volumeRatio * b) / (a + b), 2)
    last.highPrice = Math.max(last.highPrice, phase.highPrice)
    last.lowPrice = Math.min(last.lowPrice, phase.lowPrice)
    last.endIndex = phase.endIndex
  }
  return merged
}

function phaseToZone(series: MainForceSeries, phase: ScoredPhase): MainForceZone {
  const { startIndex, endIndex } = phase
  const confidence = gradeOf(phase.score)
  const average = averageTurnoverRate(series, startIndex, endIndex)
  // `confidence` is kept here as well because decay replaces only the outer one. `turnover` is
  // left out when there is no positive average.
  const figures = {
    confidence,
    firstClose: series.close[startIndex]!,
    lastClose: series.close[endIndex]!,
    ...(average > 0 && { turnover: { average, total: sumIn(series.turnoverRate, startIndex, endIndex) } }),
  }
  return { ...phase, confidence, figures }
}

function applyTimeDecay(zone: MainForceZone, barCount: number): MainForceZone {
  // Only full steps count. A zone that ended 45 bars ago has two, so 80 points become 72. The
  // floor is reached after ten steps, or 200 bars. The result may lie below `scoreThreshold`,
  // which is not applied again.
  const steps = Math.floor((barCount - 1 - zone.endIndex) / DECAY.bars)
  const score = Math.round(zone.score * Math.max(DECAY.floor, 1 - steps * DECAY.loss))
  return { ...zone, score, confidence: gradeOf(score) }
}

function gradeOf(score: number): MainForceConfidence {
  if (score >= LEAST_SCORE.high) return 'high'
  return score >= LEAST_SCORE.medium ? 'medium' : 'low'
}

/**
 * Both ends belong to the phase: bars 60 to 79 are 20.
 */
function lengthOf({ startIndex, endIndex }: Phase): number {
  return endIndex - startIndex + 1
}
