import { parsePineTimeframe, type PineTimeframeInfo } from '#pine/engine/pineTimeframe.ts'
import type { PineRun } from '#pine/interpreter/run/PineRun.ts'
import { PineRuntimeError } from '#pine/PineRuntimeError.ts'
import { HEIKIN_ASHI_PREFIX } from '#pine/runtime/context/registerRuntimeFunctions.ts'
import type { CallSite } from '#pine/runtime/PineBuiltin.ts'
import {
  mapBarsByTime,
  mapValues,
  pickBeforeChart,
  pickContaining,
  pickInner,
  pickLastClosed,
  pickLastStarted,
  showFormingBar,
  type BarPicks,
} from './barMapping.ts'
import {
  isCoarserTimeframe,
  normalizeRequestTimeframe,
  resampleCandles,
  toHeikinAshi,
  withCloseTimes,
  type TimedBars,
} from './barTimes.ts'
import type { PineValue } from '#pine/runtime/values/PineValue.ts'
import type { DeferredExpression } from './DeferredExpression.ts'
import { evaluateRequest, listOf, type RequestSeries } from './RequestEvaluator.ts'
import { joinOwnBars } from './joinOwnBars.ts'
import { isOwnRequestSymbol } from './requestedSymbol.ts'

const MAX_DYNAMIC_REQUESTS = 200
const NO_VALUE: RequestSeries = { kind: 'constant', value: null }

export interface SecurityRequest {
  /** Where the call stands. */
  site: CallSite
  /** The symbol as the script wrote it. It is empty for the chart's own. */
  symbol: string
  timeframe: PineTimeframeInfo
  expression: DeferredExpression
  hasGaps: boolean
  looksAhead: boolean
}

/** The values on the finer bars. Those of chart bar i are from `starts[i]` to before `starts[i + 1]`. */
interface IntrabarSeries {
  series: RequestSeries
  starts: Int32Array
}

/** The chart's own value, which has to be read on each bar. */
interface ValueOnChart {
  kind: 'onChart'
  read: () => PineValue
}

/** What a request yields, or why it yields nothing. Without a reason, the log says so already. */
interface Answer<Series> {
  series: Series | undefined
  reason?: string
}

/** The requested bars, or why there are none. */
type RequestedBars =
  | (TimedBars & { missing?: undefined; isOwn: boolean })
  | { missing: 'source' | 'symbol' | 'ownTimeframe'; symbol: string }
  | { missing: 'timeframe'; symbol: string; supplied: PineTimeframeInfo }

/**
 * Serves the requests of one run for other timeframes and symbols. An expression is evaluated once on all requested
 * bars and mapped onto the chart's bars once; each bar then only reads its value. A request that cannot be served is
 * logged once and yields nothing. The other symbols and lower timeframes come with the run's options.
 */
export class SecurityRequests {
  private readonly chart: TimedBars
  private readonly barsByKey = new Map<string, RequestedBars>()
  private readonly mappedResultCache = new Map<string, Answer<RequestSeries>>()
  private readonly intrabarCache = new Map<string, Answer<IntrabarSeries>>()
  private dynamicCount = 0

  constructor(private readonly run: PineRun) {
    this.chart = withCloseTimes(run.chart)
  }

  /** The text of `timeframe.period` always means the chart's timeframe, even where it could be read as another. */
  timeframeOf(text: string): PineTimeframeInfo | undefined {
    return text === this.run.timeframe.periodText
      ? this.chart.timeframe
      : parsePineTimeframe(normalizeRequestTimeframe(text) ?? '')
  }

  /** One value for each bar of the chart. */
  onChartBars(request: SecurityRequest): RequestSeries | ValueOnChart | undefined {
    const { readOnChart } = request.expression
    return readOnChart && this.isOfChart(request) ? { kind: 'onChart', read: readOnChart } : this.seriesOf(request)
  }

  /** Heikin Ashi bars are never the chart's as they are. */
  private isOfChart({ symbol, timeframe }: SecurityRequest): boolean {
    const isSameTimeframe = timeframe.period === this.chart.timeframe.period
    const isMarked = symbol.startsWith(HEIKIN_ASHI_PREFIX)
    return isSameTimeframe && !isMarked && isOwnRequestSymbol(symbol.trim(), this.run.symbol)
  }

  private seriesOf(request: SecurityRequest): RequestSeries | undefined {
    const { elements } = request.expression
    if (elements) {
      const items = elements.map((expression) => this.seriesOf({ ...request, expression }) ?? NO_VALUE)
      return { kind: 'tuple', items }
    }
    const key = JSON.stringify([keyOf(request), request.hasGaps, request.looksAhead])
    // An expression that captures a changing value is a new request on every bar, each over all requested bars.
    if (!this.mappedResultCache.has(key)) {
      this.dynamicCount = this.run.barIndex === 0 ? 1 : this.dynamicCount + 1
      if (this.dynamicCount > MAX_DYNAMIC_REQUESTS)
        return this.warn(request, `request.security 动态请求超过 ${MAX_DYNAMIC_REQUESTS} 次上限`)
    }
    return this.answer(request, key, this.mappedResultCache, () => this.mapOntoChart(request))
  }

  withinChartBars(request: SecurityRequest): IntrabarSeries | undefined {
    return this.answer(request, keyOf(request), this.intrabarCache, () => this.splitByChartBar(request))
  }

  /** Equal requests are served once. Each place that makes one is told when it yields nothing. */
  private answer<Series>(
    request: SecurityRequest,
    key: string,
    answers: Map<string, Answer<Series>>,
    serve: () => Series | undefined,
  ): Series | undefined {
    let answer = answers.get(key)
    if (!answer) answers.set(key, (answer = attempt(serve)))
    if (answer.series === undefined && answer.reason !== undefined) this.warn(request, answer.reason)
    return answer.series
  }

  private mapOntoChart(request: SecurityRequest): RequestSeries | undefined {
    const requested = this.barsOf(request)
    if (requested.missing) throw new PineRuntimeError(this.describeMissing(requested, request))
    const series = this.evaluate(request, requested)
    const isSameTimeframe = request.timeframe.period === this.chart.timeframe.period
    if (!series || (requested.isOwn && isSameTimeframe)) return series
    const picks = this.pickBars(requested, request.looksAhead && !isSameTimeframe)
    const pickBefore = pickBeforeChart(this.chart, requested)
    const options = { hasGaps: request.hasGaps, bridgesNa: !isSameTimeframe, pickBefore }
    const map = (item: RequestSeries): RequestSeries =>
      item.kind === 'tuple'
        ? { ...item, items: item.items.map(map) }
        : { kind: 'scalar', values: mapValues(listOf(item, requested.bars.length), picks, options) }
    return map(series)
  }

  private pickBars(requested: Extract<RequestedBars, TimedBars>, looksAhead: boolean): BarPicks {
    const { chart } = this
    const { isOwn, timeframe } = requested
    if (isCoarserTimeframe(timeframe, chart.timeframe))
      return pickInner(chart, requested, looksAhead ? 'first' : 'last')
    if (looksAhead) return isOwn ? pickContaining(chart, requested) : pickLastStarted(chart, requested)
    const picks = pickLastClosed(chart, requested)
    // The chart's own forming bar is made of bars that have been seen. Another symbol's is the future, unless it is now.
    if (isOwn) return picks.fill(requested.bars.length - 1, -1)
    return this.run.options.realtimeLastBarMode ? showFormingBar(picks, chart, requested) : picks
  }

  private splitByChartBar(request: SecurityRequest): IntrabarSeries | undefined {
    const { period } = request.timeframe
    const requested = this.barsOf(request)
    const refuse = (reason: string): never => {
      throw new PineRuntimeError(`request.security_lower_tf: ${reason}，返回空数组`)
    }
    if (requested.missing === 'source') return refuse(`未配置跨品种数据源，无法获取 ${requested.symbol}`)
    if (requested.missing === 'symbol') return refuse(`无法获取 ${requested.symbol} 的跨品种数据`)
    if (requested.missing === 'timeframe')
      return refuse(`${requested.symbol} 仅有 ${requested.supplied.period} 数据，不足以提供 ${period}`)
    const isTooCoarse = !requested.missing && isCoarserTimeframe(this.chart.timeframe, requested.timeframe)
    if (requested.missing || (requested.isOwn && isTooCoarse)) return refuse(`未提供 ${period} 子周期数据`)
    const series = this.evaluate(request, requested)
    return series && { series, starts: mapBarsByTime(this.chart, requested) }
  }

  private evaluate({ expression }: SecurityRequest, { bars }: TimedBars): RequestSeries | undefined {
    if (!this.run.budgets.reserveSeriesCells(Math.max(bars.length, this.run.barCount))) return undefined
    try {
      return evaluateRequest(expression, bars, this.run)
    } catch (failure) {
      if (failure instanceof PineRuntimeError && expression.isDoubtful) return undefined
      throw failure
    }
  }

  private barsOf({ symbol, timeframe }: SecurityRequest): RequestedBars {
    const key = `${timeframe.period} ${symbol}`
    if (!this.barsByKey.has(key)) this.barsByKey.set(key, this.findBars(symbol, timeframe))
    return this.barsByKey.get(key)!
  }

  private findBars(written: string, timeframe: PineTimeframeInfo): RequestedBars {
    const isHeikinAshi = written.startsWith(HEIKIN_ASHI_PREFIX)
    const symbol = written.slice(isHeikinAshi ? HEIKIN_ASHI_PREFIX.length : 0).trim()
    const found = isOwnRequestSymbol(symbol, this.run.symbol)
      ? this.findOwnBars(symbol, timeframe)
      : this.findForeignBars(symbol, timeframe)
    return found.missing || !isHeikinAshi ? found : { ...found, ...toHeikinAshi(found) }
  }

  private findOwnBars(symbol: string, timeframe: PineTimeframeInfo): RequestedBars {
    const { chart } = this
    const supplied = (period: string) => {
      const series = this.run.auxiliary.getLowerTimeframeCandles(period)
      if (!series?.bars.length) return undefined
      const { bars, timeframe: text = period, instrument = chart.instrument } = series
      return withCloseTimes({ bars, timeframe: text, instrument })
    }
    if (isCoarserTimeframe(timeframe, chart.timeframe)) {
      const lower = supplied(timeframe.period)
      return lower ? { ...resampleCandles(lower, timeframe), isOwn: true } : { missing: 'ownTimeframe', symbol }
    }
    if (!isCoarserTimeframe(chart.timeframe, timeframe)) return { ...chart, isOwn: true }
    const parts = { longer: supplied(timeframe.period), earlier: supplied(chart.timeframe.period) }
    return { ...joinOwnBars(chart, timeframe, parts), isOwn: true }
  }

  private findForeignBars(symbol: string, timeframe: PineTimeframeInfo): RequestedBars {
    const { auxiliary } = this.run
    const series = auxiliary.getCrossSymbolCandles(symbol, timeframe.period)
    if (!series?.bars.length) return { missing: auxiliary.hasCrossSymbolSource ? 'symbol' : 'source', symbol }
    const source = withCloseTimes(series)
    if (isCoarserTimeframe(timeframe, source.timeframe))
      return { missing: 'timeframe', symbol, supplied: source.timeframe }
    return { ...resampleCandles(source, timeframe), isOwn: false }
  }

  private describeMissing(
    { missing, symbol }: Exclude<RequestedBars, TimedBars>,
    { timeframe: { period } }: SecurityRequest,
  ): string {
    const reasons = {
      source: `未配置跨品种数据源，无法获取 ${symbol}，返回 na`,
      symbol: `无法获取 ${symbol} 的跨品种数据，返回 na（不再回退当前品种）`,
      timeframe: `${symbol} 未提供 ${period} 低周期数据，返回 na`,
      ownTimeframe: `未提供 ${period} 子周期数据，无法完成低周期请求 (${this.chart.timeframe.period} -> ${period})；如需全部 intrabar，请使用 request.security_lower_tf`,
    }
    return `request.security: ${reasons[missing]}`
  }

  private warn({ site }: SecurityRequest, message: string): undefined {
    this.run.events.warnAtCall(site, message)
  }
}

function attempt<Series>(serve: () => Series | undefined): Answer<Series> {
  try {
    return { series: serve() }
  } catch (failure) {
    if (!(failure instanceof PineRuntimeError)) throw failure
    return { series: undefined, reason: failure.message }
  }
}

function keyOf({ symbol, timeframe, expression }: SecurityRequest): string {
  return JSON.stringify([symbol, timeframe.period, expression.cacheKey])
}
