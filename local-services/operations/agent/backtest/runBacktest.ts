// Runs a strategy for an answer as the studio would, with the same bars, settings and statistics.
import type { ChanLunParams } from '#packages/core/analysis/chanlun/chanLunParams.ts'
import { createChanLunReplay } from '#analysis/chanlun/ChanLunReplay.ts'
import { toColumns } from '#local-services/data/bars/Series.ts'
import type { Dataset } from '#local-services/data/reference/Dataset.ts'
import { financialIndicators, incomeStatements } from '#local-services/data/reference/companies/statements.ts'
import { tradedForm } from '#local-services/data/catalogue/toCatalogInstrument.ts'
import { lookUp } from '#local-services/data/catalogue/searchCatalogue.ts'
import type { Instrument } from '#local-services/market/catalogue/Instrument.ts'
import type { BarQuery } from '#local-services/market/readings/readBars.ts'
import { SimulatedMarket } from '#local-services/market/SimulatedMarket.ts'
import phrases from '#locales/scriptingUi/phrases/zh-CN.ts'
import { sliceBars, type BarColumns } from '#packages/core/bars/BarColumns.ts'
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
import { getMinutes } from '#packages/core/markets/timeframes/timeframeAdapter.ts'
import { MINUTES_PER_DAY } from '#packages/core/markets/timeframes/timeframeConfig.ts'
import { lastIndexWhere } from '#packages/core/math/lastIndexWhere.ts'
import { numberOrNull } from '#packages/core/quotes/quoteChange.ts'
import { trimmedText } from '#packages/core/records/trimmedText.ts'
import { dayOfDateKey } from '#packages/core/markets/zones/days.ts'
import { marketTimeZone } from '#packages/core/markets/zones/marketTimeZone.ts'
import { zonedDay } from '#packages/core/markets/zones/zoneOffset.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import {
  isEngineWarning,
  UNDEFINED_FUNCTION,
  UNDEFINED_NAME,
  type PineScriptMeta,
  type PineScriptResult,
} from '#packages/core/scripts/PineScriptResult.ts'
import { isBarInterval, type Adjustment, type BarInterval } from '#packages/core/wire/bars.ts'
import type { ReferenceRow } from '#packages/core/wire/reference.ts'
import { FINA_INDICATOR_COLUMNS, INCOME_COLUMNS } from '#packages/core/wire/statementColumns.ts'
import type { BacktestProjectionConfig } from '#pine/backtest/BacktestConfig.ts'
import { buildFinancialData, FINANCIAL_PERIOD_COUNT } from '#pine/backtest/financialData.ts'
import { BacktestEngine } from '#pine/backtest/BacktestEngine.ts'
import { normalizeBacktestWindow } from '#pine/backtest/backtestRanges.ts'
import type { BacktestStatistics, BacktestTrade } from '#pine/backtest/BacktestResult.ts'
import { priceOneLot } from '#pine/backtest/priceOneLot.ts'
import {
  createReplayProvider,
  foreignSeriesFor,
  MAX_WARMUP_BARS,
  ownSeriesFor,
  parseRequestTimeframes,
  replayTimeframeOf,
  usesBarMagnifier,
  type RequestedSeries,
} from '#pine/backtest/requestedBars.ts'
import { resolveStrategyRunPolicy } from '#pine/backtest/runPolicy.ts'
import type { StoredBacktestSettings } from '#pine/backtest/storedBacktestSettings.ts'
import { resolveTradeRule } from '#pine/backtest/tradeRule.ts'
import { PineEngine } from '#pine/engine/PineEngine.ts'
import { parsePineTimeframe } from '#pine/engine/pineTimeframe.ts'
import { resolveImports } from '#pine/engine/resolveImports.ts'
import { MAX_AUXILIARY_BARS, MAX_INPUT_BARS } from '#pine/limits.ts'
import type { FinancialData, PineBarSeries, PineExecuteOptions } from '#pine/PineExecuteOptions.ts'
import { findLibrarySource } from '#pine/reading/findLibrarySource.ts'
import { analyzeCrossSymbolRequests, type CrossSymbolRequests } from '#pine/reading/requests/CrossSymbolPreflight.ts'
import { hasUnsafeLookahead } from '#pine/reading/requests/hasUnsafeLookahead.ts'
import { mayRequestBars } from '#pine/reading/requests/scriptTrees.ts'
import { isOwnRequestSymbol, spellingsOfRequest } from '#pine/runtime/requests/requestedSymbol.ts'

export interface BacktestRequest {
  /** "draft" only tells whether the script runs, and takes indicators too. */
  purpose?: 'draft'
  seed: number
  instrumentId: string
  interval: BarInterval
  adjustment: Adjustment
  /** How the strategy is tested. Of a range that the timeframe doesn't offer, the studio makes another. */
  settings?: Partial<StoredBacktestSettings>
  code: string
  /** The user's own libraries. */
  libraries: { title: string; code: string }[]
  /** The user's own settings of the analysis, for scripts that read it. */
  chanLunParams?: Partial<ChanLunParams>
  /** Only bars that have closed by then are read. */
  nowMs: number
  /** The time whose prices the forward-adjusted ones keep. */
  adjustedToMs: number
}

export interface BacktestReport {
  metrics: BacktestStatistics
  config: BacktestProjectionConfig
  meta: PineScriptMeta
  /** Of the window, one for each of its bars. */
  time: Float64Array
  equity: Float64Array
  drawdown: Float64Array
  close: Float64Array
  /** At which whoever holds the instrument all the time has bought it. */
  firstOpen: number
  trades: BacktestTrade[]
  doubts: BacktestDoubts
}

/** Why nobody may rely on the figures, as far as there is a reason. */
export interface BacktestDoubts {
  /** The strategy may have read prices of the future. */
  looksAhead: boolean
  /** The bar on which the account had nothing left. The run goes on even so. */
  capitalLostMs?: number
  /** No order came to a lot, which would have taken this capital. */
  capitalNeeded?: number
  /** What the engine could not do as the script has it. */
  engineWarnings: string[]
}

export interface BacktestFailure {
  type: 'parse' | 'runtime' | 'timeout' | 'data' | 'backtest'
  message: string
  line?: number | undefined
  column?: number | undefined
  /** The function or variable that nothing answers to. */
  name?: string
}

/** What the run of a draft has brought forth. */
export interface DraftRun {
  bars: number
  plots: number
  /** Of a strategy. */
  strategy?: { orders: number; closedTrades: number }
}

export type BacktestReply = { report: BacktestReport } | { draft: DraftRun } | { failures: BacktestFailure[] }

/** More than an answer has room for. */
const MAX_ENGINE_WARNINGS = 5
const UNKNOWN_NAME = new RegExp(`^(?:${UNDEFINED_FUNCTION}|${UNDEFINED_NAME}): ([\\w.]+)`)

const engine = new PineEngine({ createChanLunReplay })
let market: SimulatedMarket | undefined

export function runBacktest(request: BacktestRequest): BacktestReply {
  if (market?.seed !== request.seed) market = new SimulatedMarket(request.seed)
  return new BacktestRun(request, market).run()
}

class BacktestRun {
  private readonly instrument: Instrument
  /** Of other symbols and timeframes together. */
  private auxiliaryBars = 0
  /** A script may ask for one series under many periods, and to read it takes up to a second. */
  private readonly otherSeries = new Map<string, PineBarSeries | undefined>()
  /** What the script has asked for and did not get. */
  private readonly missing = new Set<string>()
  /** The code of the libraries that the script has imported. */
  private readonly imported = new Set<string>()

  constructor(
    private readonly request: BacktestRequest,
    private readonly market: SimulatedMarket,
  ) {
    this.instrument = market.catalogueAt(request.nowMs).find(request.instrumentId)!
  }

  run(): BacktestReply {
    const { code, interval, purpose, settings = {} } = this.request
    const issues = engine.validate(code)
    if (issues.length > 0) return { failures: issues }
    const { candles, warmupCount } = this.readWindow()
    // The engine's messages are Chinese, and whoever shows them translates them.
    if (candles.length === 0) return failure('data', phrases.noBarsToTest)
    const sources = [code, ...this.readLibraries()]
    const needsBooks = sources.some((source) => source.includes('request.financial'))
    const financialData = needsBooks ? this.readBooks() : undefined
    // Without figures the strategy would trade on nothing.
    if (needsBooks && !financialData) return failure('data', `request.financial: ${this.instrument.displaySymbol}`)

    const policyOf = (scriptMeta?: PineScriptMeta) => {
      const marketRule = resolveTradeRule(tradedForm(this.instrument))
      const symbolCode = this.instrument.displaySymbol
      const { backtestConfig = {}, explicitFields = [], tradeDirection = 'both' } = settings
      const user = { backtestConfig, explicitFields, tradeDirection }
      return resolveStrategyRunPolicy({ ...user, marketRule, symbolCode, scriptMeta })
    }
    const { strategyConfig, mintick } = policyOf()
    const symbolInfo = { ...this.symbolInfo(), mintick }
    const result = engine.execute(code, candles, {
      timeframe: interval,
      symbolInfo,
      chanLunParams: { ...this.request.chanLunParams, timeframe: interval },
      resolveImport: (path) => this.libraryOf(path),
      ...(financialData && { financialData }),
      strategyConfig: { ...strategyConfig, tradeStartTime: candles.time[warmupCount] },
      ...this.provideBars(sources, symbolInfo, candles),
    })
    if (this.missing.size > 0) return failure('data', [...this.missing].join(', '))
    if (result.errors.length > 0) return { failures: result.errors }
    if (purpose === 'draft') return describeDraftRun(result, candles)
    if (!result.strategyRuntimeOutput) return failure('backtest', 'The script is not a strategy.')
    return { report: this.report(policyOf(result.meta).projectionConfig, result, candles, warmupCount) }
  }

  private report(
    config: BacktestProjectionConfig,
    result: PineScriptResult,
    candles: BarColumns,
    warmupCount: number,
  ): BacktestReport {
    const window = sliceBars(candles, warmupCount, candles.length)
    const backtest = new BacktestEngine(config).run(window, result)
    const { metrics, trades, equity, drawdownSeries, config: used, signals, interactionStats } = backtest
    const { time, open, close } = window
    const wasTooPoor = signals.length === 0 && interactionStats.entryRejectReasons.qty_below_lot > 0
    const lostAt = equity.findIndex((value) => value <= 0)
    const warnings = result.logs.filter(isEngineWarning).map(({ message }) => message)
    return {
      metrics,
      config: used,
      meta: result.meta,
      time: time.slice(),
      close: close.slice(),
      firstOpen: open[0]!,
      equity,
      drawdown: drawdownSeries,
      trades,
      doubts: {
        looksAhead: hasUnsafeLookahead(this.request.code, [...this.imported]),
        ...(lostAt >= 0 && { capitalLostMs: time[lostAt]! }),
        ...(wasTooPoor && { capitalNeeded: priceOneLot(close, used).minCapital }),
        engineWarnings: [...new Set(warnings)].slice(0, MAX_ENGINE_WARNINGS),
      },
    }
  }

  /** The closed bars of the range, and the warm-up before them. */
  private readWindow(): { candles: BarColumns; warmupCount: number } {
    const { interval, settings: { range = 'all', startDate, endDate } = {}, nowMs } = this.request
    const { schedule } = this.instrument
    const symbol = sessionForm(this.instrument)
    const window = normalizeBacktestWindow(interval, range, startDate, endDate, symbol, nowMs)
    const all = this.read(this.instrument, interval, MAX_INPUT_BARS)
    const isDaily = getMinutes(interval) >= MINUTES_PER_DAY
    // The range's dates are those that charts show. A currency trades by another clock.
    const zone = marketTimeZone(symbol)
    const dayOf = (time: number) => (isDaily ? schedule.dayOfDailyBar(time) : zonedDay(time, zone))
    // The bars of a suspended share end before the range begins. As in the studio, it moves back to their end.
    const lastDay = all.length > 0 ? dayOf(all.time.at(-1)!) : Infinity
    const [start, end] =
      window.range === 'all' ? [-Infinity, lastDay] : [dayOfDateKey(window.startDate), dayOfDateKey(window.endDate)]
    const firstDay = start > lastDay ? lastDay - (end - start) : start
    const first = all.time.findIndex((time) => dayOf(time) >= firstDay)
    if (first < 0) return { candles: sliceBars(all, 0, 0), warmupCount: 0 }
    const warmupCount = Math.min(first, MAX_WARMUP_BARS)
    const next = all.time.findIndex((time) => dayOf(time) > Math.max(end, firstDay))
    return { candles: sliceBars(all, first - warmupCount, next < 0 ? all.length : next), warmupCount }
  }

  private read(instrument: Instrument, interval: BarInterval, limit: number): BarColumns {
    const { nowMs, adjustment, adjustedToMs } = this.request
    const query: BarQuery = { interval, nowMs, limit, adjustment, adjustedToMs }
    return toColumns(this.market.bars(instrument, query).bars.filter(({ isFinal }) => isFinal))
  }

  private symbolInfo() {
    const { displaySymbol, names, market: marketCode, type, schedule } = this.instrument
    return {
      ticker: displaySymbol,
      tickerId: toQualifiedCode({ code: displaySymbol, market: marketCode }),
      prefix: marketCode,
      description: names.zh,
      market: marketCode,
      type,
      sessionProfile: schedule.profile.label,
    }
  }

  /** The code of the libraries that the script imports, and of theirs. */
  private readLibraries(): Iterable<string> {
    const parse = (source: string) => engine.getCachedAst(source)
    resolveImports(parse(this.request.code), (path) => this.libraryOf(path), parse)
    return this.imported
  }

  /** The company's books as they were known by the time of the run. */
  private readBooks(): FinancialData | undefined {
    const { market, instrument } = this
    const query = { ts_code: instrument.displaySymbol, limit: String(FINANCIAL_PERIOD_COUNT) }
    const read = <Field extends string>(dataset: Dataset, columns: Record<Field, string>) =>
      [...dataset({ market, query, nowMs: this.request.nowMs }).rows].flatMap((row) =>
        row ? [recordOf(row, columns)] : [],
      )
    return buildFinancialData(read(financialIndicators, FINA_INDICATOR_COLUMNS), read(incomeStatements, INCOME_COLUMNS))
  }

  private libraryOf(path: string): string | null | undefined {
    const source = findLibrarySource(path, this.request.libraries)
    if (source) this.imported.add(source)
    return source
  }

  private provideBars(
    sources: string[],
    symbolInfo: ReturnType<BacktestRun['symbolInfo']>,
    candles: BarColumns,
  ): Partial<PineExecuteOptions> {
    const { interval, code } = this.request
    const requests = mayRequestBars(sources) ? readRequests(sources, { ...symbolInfo, timeframe: interval }) : undefined
    const isOwn = (text: string) =>
      isOwnRequestSymbol(text, { ticker: symbolInfo.ticker, tickerid: symbolInfo.tickerId })
    const ownPeriods = [...(requests?.timeframesBySymbol ?? [])].flatMap(([text, periods]) =>
      isOwn(text) ? [...periods] : [],
    )
    const wanted = parseRequestTimeframes([...ownPeriods, ...(requests?.timeframesWithoutSymbol ?? [])])
    const run = { candles, symbol: sessionForm(this.instrument), timeframe: interval }
    const { lower, longer } = ownSeriesFor(wanted, run, isBarInterval)
    const lowerTimeframeCandles: Record<string, PineBarSeries> = {}
    for (const wantedSeries of [...lower, ...longer]) {
      const series = this.readOther(this.instrument, wantedSeries)
      for (const period of wantedSeries.periods) if (series) lowerTimeframeCandles[period] = series
      // The engine can join a longer timeframe from the run's own bars.
      if (!series && lower.includes(wantedSeries)) this.missing.add(`${symbolInfo.ticker} ${wantedSeries.timeframe}`)
    }
    const replayTimeframe = usesBarMagnifier(code) && replayTimeframeOf(interval)
    const [replay] = replayTimeframe
      ? ownSeriesFor([parsePineTimeframe(replayTimeframe)!], run, isBarInterval).lower
      : []
    const replayed = replay && this.readOther(this.instrument, replay)
    return {
      lowerTimeframeCandles,
      ...(replayed && { replayProvider: createReplayProvider(run, replayed) }),
      getCrossSymbolCandles: (text, period) => {
        const series = this.readForeign(text, period, requests, run)
        if (!series) this.missing.add(text)
        return series
      },
    }
  }

  private readForeign(
    text: string,
    period: string,
    requests: CrossSymbolRequests | undefined,
    run: Parameters<typeof foreignSeriesFor>[2],
  ) {
    const catalogue = this.market.catalogueAt(this.request.nowMs)
    const matches = spellingsOfRequest(text)
      .map((spelling) => lookUp(catalogue, spelling))
      .find((found) => found.length === 1)
    if (!matches) return undefined
    const key = text.trim().toUpperCase()
    const own = parsePineTimeframe(run.timeframe)!
    const periods = parseRequestTimeframes(requests?.timeframesBySymbol.get(key))
    if (!requests || requests.symbolsOnChartTimeframe.has(key)) periods.push(own)
    const wanted = foreignSeriesFor(periods, sessionForm(matches[0]!), run, isBarInterval)
    const serving = (name: string) => wanted.find((series) => series.periods.includes(name))
    const series = serving(period) ?? serving(own.period)
    return series && this.readOther(matches[0]!, series)
  }

  /** Undefined when there are no bars, or more than the engine takes. */
  private readOther(instrument: Instrument, wanted: RequestedSeries): PineBarSeries | undefined {
    const key = `${instrument.instrumentId} ${wanted.timeframe} ${wanted.startTime}`
    if (!this.otherSeries.has(key)) this.otherSeries.set(key, this.readSeries(instrument, wanted))
    return this.otherSeries.get(key)
  }

  private readSeries(instrument: Instrument, { timeframe, startTime }: RequestedSeries): PineBarSeries | undefined {
    if (!isBarInterval(timeframe)) return undefined
    const all = this.read(instrument, timeframe, MAX_INPUT_BARS)
    const bars = sliceBars(all, lastIndexWhere(all.length, (index) => all.time[index]! < startTime) + 1, all.length)
    this.auxiliaryBars += bars.length
    if (bars.length === 0 || this.auxiliaryBars > MAX_AUXILIARY_BARS) return undefined
    return { bars, timeframe, instrument: sessionForm(instrument) }
  }
}

/** The engine lets unknown names pass as na. In a new script they are mistakes. */
function describeDraftRun({ logs, plots, plotCandles = [], shapes, ...result }: PineScriptResult, bars: BarColumns) {
  const unknown = logs.flatMap(({ message, line }): BacktestFailure[] => {
    const [, name] = UNKNOWN_NAME.exec(message) ?? []
    return name ? [{ type: 'parse', message, line, name }] : []
  })
  if (unknown.length > 0) return { failures: unknown }
  const { fills, closedTrades } = result.strategyRuntimeOutput ?? {}
  const strategy = fills && closedTrades && { orders: fills.length, closedTrades: closedTrades.length }
  const draft: DraftRun = { bars: bars.length, plots: plots.length + plotCandles.length + shapes.length }
  return { draft: { ...draft, ...(strategy && { strategy }) } }
}

/** Undefined when the symbols can't be told before the run. Each then comes on the run's own timeframe. */
function readRequests(sources: string[], symbolInfo: object): CrossSymbolRequests | undefined {
  try {
    return analyzeCrossSymbolRequests(sources, symbolInfo)
  } catch {
    return undefined
  }
}

function recordOf<Field extends string>(row: ReferenceRow, columns: Record<Field, string>) {
  const figures = Object.entries<string>(columns).map(([field, column]) => [field, numberOrNull(row[column])])
  return {
    ...(Object.fromEntries(figures) as Record<Field, number | null>),
    endDate: trimmedText(row['end_date']),
    annDate: trimmedText(row['ann_date']),
  }
}

function failure(type: BacktestFailure['type'], message: string): BacktestReply {
  return { failures: [{ type, message }] }
}

function sessionForm({ displaySymbol, market: marketCode, type, schedule }: Instrument) {
  return { code: displaySymbol, market: marketCode, type, sessionProfile: schedule.profile.label }
}

/** For the thread: a fault of the engine fails this run alone. */
export function replyTo(request: BacktestRequest): BacktestReply {
  try {
    return runBacktest(request)
  } catch (error) {
    return failure('runtime', messageOf(error))
  }
}
