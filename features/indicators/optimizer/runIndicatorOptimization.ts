// Turns an indicator into a long, short or flat rule, and looks for the parameters with which that rule would have
// done best on the last bars.
import { distinctPeriods } from '#chart/indicators/catalogue/finalizeIndicatorParams.ts'
import { copyBars, emptyColumn, sliceBars, type BarColumns, type Column } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorParams } from '#packages/core/indicators/IndicatorConfig.ts'
import { smaFullWindow, weightedMeanSeries } from '#packages/core/indicators/series/rolling.ts'
import { emaSeededWithSmaStrict } from '#packages/core/indicators/series/smoothing.ts'
import { delay } from '#packages/core/lifetime/abort.ts'
import { calcBollinger, calcRsi } from '#chart/indicators/engine/indicatorFormulas.ts'
import { scoreSignalSharpe, type PositionRule } from './scoreSignalSharpe.ts'

export const MIN_OPTIMIZATION_BARS = 120
const SEARCHED_BARS = 500
/** A gain in percent of a score nearer to 0 would be huge, and mean nothing. */
const MIN_BASELINE = 0.05
/** The search gives the page a turn after this long, well within a frame. */
const SLICE_MS = 6
const RSI_LEVELS = { oversold: 30, overbought: 70 }
const DEFAULT_PERIODS = [5, 10, 20, 60]
const MAX_RAISED_PERIOD = 1000

interface OptimizationResult {
  optimizedParams: IndicatorParams
  improvementPct: number | undefined
}

/** The values of a search's parameters, in the order of its `defaults`. */
type Candidate = readonly number[]

interface Search {
  defaults: Record<string, number>
  /** For each parameter, the values to try. The first parameter changes slowest. */
  grid: number[][]
  /** Called once for a search, so that its candidates can share work. A rule holds until the next is asked for. */
  rulesOn(bars: BarColumns): (candidate: Candidate) => PositionRule
  /** One average is searched, for the shortest of the periods. The others keep their proportion to it. */
  isPeriodGroup?: true
}

const SEARCHES: Record<string, Search> = {
  MA: { ...averageSearch(smaFullWindow), isPeriodGroup: true },
  EMA: { ...averageSearch(emaSeededWithSmaStrict), isPeriodGroup: true },
  SMA: averageSearch(smaFullWindow),
  WMA: averageSearch(weightedMeanSeries),
  RSI: {
    defaults: { period: 14 },
    grid: [steps(7, 28)],
    rulesOn:
      (bars) =>
      ([period]) => {
        const rsi = calcRsi(bars, period)
        return (i) => (rsi[i]! < RSI_LEVELS.oversold ? 1 : rsi[i]! > RSI_LEVELS.overbought ? -1 : 0)
      },
  },
  MACD: {
    defaults: { fast: 12, slow: 26, signal: 9 },
    grid: [steps(6, 20, 2), steps(22, 44, 2), steps(5, 12)],
    rulesOn: macdRulesOn,
  },
  BOLL: {
    defaults: { period: 20, stdDev: 2 },
    grid: [steps(10, 50, 2), steps(1.5, 3, 0.25)],
    rulesOn:
      (bars) =>
      ([period, stdDev]) => {
        const { upper, lower } = calcBollinger(bars, period, stdDev)
        return (i) => (bars.close[i]! < lower[i]! ? 1 : bars.close[i]! > upper[i]! ? -1 : 0)
      },
  },
}

export const OPTIMIZABLE_INDICATOR_TYPES: ReadonlySet<string> = new Set(Object.keys(SEARCHES))

export async function runIndicatorOptimization(
  type: string,
  candles: BarColumns,
  params: IndicatorParams,
): Promise<OptimizationResult> {
  if (!OPTIMIZABLE_INDICATOR_TYPES.has(type)) throw new Error('该指标暂不支持参数优化')
  if (candles.length < MIN_OPTIMIZATION_BARS) throw new Error('至少需要 120 根已加载 K 线')
  // A copy, because the chart changes its bars in place while the search waits.
  const bars = copyBars(sliceBars(candles, Math.max(0, candles.length - SEARCHED_BARS), candles.length))
  return searchIndicatorParams(SEARCHES[type]!, { bars, barCount: candles.length }, params)
}

/** Returns the value of each searched parameter, with the default for one that the record lacks. */
export function searchedValues(type: string, params: IndicatorParams): Record<string, number> {
  return valuesOf(SEARCHES[type]!, params)
}

export function improvementPercent(baseline: number, best: number): number | undefined {
  const isComparable = Number.isFinite(baseline) && Number.isFinite(best) && Math.abs(baseline) >= MIN_BASELINE
  return isComparable ? ((best - baseline) / Math.abs(baseline)) * 100 : undefined
}

/** `periods` are ascending. The shortest becomes `shortest`, and no two become the same. */
export function scalePeriodGroup(periods: readonly number[], shortest: number): number[] {
  const scaled: number[] = []
  for (const period of periods) {
    let next = Math.max(1, Math.round(shortest * (period / periods[0]!)))
    while (scaled.includes(next) && next < MAX_RAISED_PERIOD) next++
    scaled.push(next)
  }
  return scaled
}

async function searchIndicatorParams(
  search: Search,
  { bars, barCount }: { bars: BarColumns; barCount: number },
  params: IndicatorParams,
): Promise<OptimizationResult> {
  const group = search.isPeriodGroup && periodGroupOf(params)
  // The longest of a group may be many times the one that is searched, and would have no value on the chart.
  const fitsChart = ([shortest]: Candidate) => !group || scalePeriodGroup(group, shortest!).at(-1)! < barCount
  const ruleOf = search.rulesOn(bars)
  const scoreOf = (candidate: Candidate) => scoreSignalSharpe(bars, ruleOf(candidate))
  let best: Candidate = group ? group.slice(0, 1) : Object.values(valuesOf(search, params))
  const baseline = scoreOf(best)
  let bestScore = baseline
  let sliceStart = performance.now()
  for (const candidate of combinations(search.grid)) {
    if (!fitsChart(candidate)) continue
    const score = scoreOf(candidate)
    if (score > bestScore) [best, bestScore] = [candidate, score]
    if (performance.now() - sliceStart < SLICE_MS) continue
    await delay(0)
    sliceStart = performance.now()
  }
  const optimizedParams = group
    ? { periods: scalePeriodGroup(group, best[0]!) }
    : Object.fromEntries(Object.keys(search.defaults).map((key, position) => [key, best[position]!]))
  return { optimizedParams, improvementPct: improvementPercent(baseline, bestScore) }
}

function valuesOf({ defaults }: Search, params: IndicatorParams): Record<string, number> {
  const entries = Object.entries(defaults).map(([key, fallback]) => {
    const value = params[key]
    return [key, typeof value === 'number' ? value : fallback] as const
  })
  return Object.fromEntries(entries)
}

function periodGroupOf({ periods, period }: IndicatorParams): number[] {
  const group = distinctPeriods(Array.isArray(periods) ? periods : [period]).sort((a, b) => a - b)
  return group.length > 0 ? group : DEFAULT_PERIODS
}

function averageSearch(average: (values: Column, period: number) => Column): Search {
  return {
    defaults: { period: 20 },
    grid: [steps(5, 200)],
    rulesOn:
      ({ close }) =>
      ([period]) =>
        longWhileAbove(close, average(close, period!)),
  }
}

/**
 * The lines of `computeMacd`, in two columns that all candidates share. In a browser, allocating new ones for each
 * candidate took ten times as long as the arithmetic.
 */
function macdRulesOn({ length, close }: BarColumns): (candidate: Candidate) => PositionRule {
  const averages: Column[] = []
  const averageOf = (period: number) => (averages[period] ??= emaSeededWithSmaStrict(close, period))
  const [macd, signalLine] = [emptyColumn(length), emptyColumn(length)]
  return ([fast, slow, signal]) => {
    const [fastLine, slowLine] = [averageOf(fast!), averageOf(slow!)]
    for (let i = 0; i < length; i++) macd[i] = fastLine[i]! - slowLine[i]!
    return longWhileAbove(macd, emaSeededWithSmaStrict(macd, signal!, signalLine))
  }
}

/** There is no position where either series is empty. */
function longWhileAbove(line: Column, level: Column): PositionRule {
  return (i) => (line[i]! >= level[i]! ? 1 : line[i]! < level[i]! ? -1 : 0)
}

function steps(first: number, last: number, step = 1): number[] {
  return Array.from({ length: (last - first) / step + 1 }, (_, k) => first + k * step)
}

function combinations(grid: number[][]): Candidate[] {
  return grid.reduce<Candidate[]>((heads, values) => heads.flatMap((head) => values.map((v) => [...head, v])), [[]])
}
