/*
 * Loads the bars of the other symbols that a script requests and shares a limited number of bars
 * among them. The symbols are read first, several at a time, and their series are cut to size only
 * once all answers are in, in the order of the symbol list. One symbol can yield several series,
 * and one series can be stored under several request keys. The result also records what is
 * missing, shortened or doubtful, and the lines of the run log are built from that record.
 */
import { t, type PageText } from '#app/i18n/i18n.ts'
import { catalogInstrumentToStockInfo } from '#market-data/instruments/catalogInstrumentToStockInfo.ts'
import { isTimeframeSupported } from '#market-data/instruments/isTimeframeSupported.ts'
import { MarketInstrumentResolutionError, resolveInstrumentStatus } from '#market-data/instruments/resolveInstrument.ts'
import { sliceBars } from '#packages/core/bars/BarColumns.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { foreignSeriesFor, parseRequestTimeframes } from '#pine/backtest/requestedBars.ts'
import { parsePineTimeframe } from '#pine/engine/pineTimeframe.ts'
import { MAX_AUXILIARY_BARS } from '#pine/limits.ts'
import type { PineBarSeries } from '#pine/PineExecuteOptions.ts'
import { spellingsOfRequest } from '#pine/runtime/requests/requestedSymbol.ts'
import type { CrossSymbolRequests } from '#pine/reading/requests/CrossSymbolPreflight.ts'
import type { RunLogLine } from '#scripts/run/RunBars.ts'
import { crossSymbolKey } from '#scripts/runtime/pool/scriptMessages.ts'
import { fetchRequestedSeries, type RunSeries } from './fetchRequestedSeries.ts'

const PARALLEL_FETCHES = 4
/**
 * Taken for the chart's timeframe where that can't be parsed as a Pine timeframe.
 */
const DAY = parsePineTimeframe('D')!

export interface CrossSymbolLoad {
  /** By `crossSymbolKey`. One that could not be had has no bars. */
  series: Map<string, PineBarSeries | undefined>
  foreignSymbols: string[]
  /**
   * One entry for each series, so a symbol read in two timeframes appears twice.
   */
  loaded: { text: string; timeframe: string }[]
  /**
   * A symbol can appear more than once, for instance when two of its timeframes are blocked. The
   * names are made unique when the log line is built.
   */
  failedForeign: string[]
  /** The symbols that lack their older bars, or all bars, because the budget was used up. */
  truncatedByBudget: string[]
  qualityWarnings: PageText[]
  /** Why one of them could not be read. */
  failure?: unknown
}

const log = createLogger('CrossSymbols')

/** `reservedAuxiliaryBars` are the bars that the run's other timeframes already take of the engine's limit. */
export async function loadCrossSymbolCandles(
  foreignSymbols: string[],
  requests: CrossSymbolRequests,
  run: RunSeries,
  reservedAuxiliaryBars = 0,
): Promise<CrossSymbolLoad> {
  const fetched = new Map<string, Awaited<ReturnType<typeof fetchSymbol>>>()
  let failure: unknown
  // All lanes draw from this one iterator, so each entry is taken by a single lane. A call of
  // `values()` within the lane would make every lane read the whole list.
  const waiting = foreignSymbols.values()
  const runLane = async () => {
    for (const text of waiting) {
      try {
        fetched.set(text, await fetchSymbol(text, requests, run))
      } catch (error) {
        log.warn(`The bars of ${text} could not be loaded.`, messageOf(error))
        // The lane goes on with the next symbol. When several fail, the last error to arrive is
        // kept, and the symbols without an entry in `fetched` are treated below like those without
        // bars.
        failure = error
      }
    }
  }
  await Promise.all(Array.from({ length: PARALLEL_FETCHES }, runLane))

  // The budget is dealt out afterwards, so that the outcome doesn't depend on which answer came first.
  const load: CrossSymbolLoad = {
    series: new Map(foreignSymbols.map((text) => [crossSymbolKey(text), undefined])),
    foreignSymbols,
    loaded: [],
    failedForeign: [],
    truncatedByBudget: [],
    qualityWarnings: [],
    failure,
  }
  // The other timeframes may have reserved more than the limit, and a negative budget would spoil
  // the slice positions below.
  let budget = Math.max(0, MAX_AUXILIARY_BARS - reservedAuxiliaryBars)
  for (const text of foreignSymbols) {
    const all = fetched.get(text) ?? []
    if (all.length === 0) load.failedForeign.push(text)
    // One quality warning for each symbol is enough, so the first one found among its timeframes
    // stands for all.
    const warning = all.map(({ quality }) => quality.warning).find(Boolean)
    if (warning) load.qualityWarnings.push(() => `${text}: ${warning()}`)
    for (const { bars, quality, timeframe, instrument, isCutShort, periods } of all) {
      const isUsable = bars.length > 0 && !quality.blocked
      // With a budget of 1,000, a first series of 700 bars is kept whole, a second of 500 keeps
      // 300 and counts as truncated, and a third gets none. A blocked series takes nothing from
      // the budget.
      const keptCount = isUsable ? Math.min(bars.length, budget) : 0
      budget -= keptCount
      if (!isUsable) load.failedForeign.push(text)
      else if (isCutShort || keptCount < bars.length) load.truncatedByBudget.push(text)
      if (keptCount > 0) load.loaded.push({ text, timeframe })
      // The slice is taken from the end, so the oldest bars are the ones that go.
      const kept = sliceBars(bars, bars.length - keptCount, bars.length)
      const series = keptCount > 0 ? { bars: kept, timeframe, instrument } : undefined
      // Every period that this series serves gets the same object. Where nothing was kept, the key
      // is still set, to undefined.
      for (const period of periods) load.series.set(crossSymbolKey(text, period), series)
    }
  }
  return load
}

export function describeCrossSymbolLoad(load: CrossSymbolLoad): RunLogLine[] {
  const { loaded, foreignSymbols, failedForeign, truncatedByBudget, qualityWarnings } = load
  if (foreignSymbols.length === 0) return []
  const part = (key: string, name: string, items: readonly string[]) =>
    items.length > 0 ? t(key, { [name]: [...new Set(items)].join(', ') }) : ''
  // Counts symbols, not series, so that it can be compared with the total.
  const loadedCount = new Set(loaded.map(({ text }) => text)).size
  const timeframes = loaded.map(({ text, timeframe }) => `${text}@${timeframe}`)
  const message = () =>
    t('scriptStudio.exec.crossData', {
      loaded: loadedCount,
      total: foreignSymbols.length,
      tfHint: part('scriptStudio.exec.crossDataTfHint', 'tfHint', timeframes),
      failed: part('scriptStudio.exec.crossDataFailed', 'failed', failedForeign),
      truncated: part('scriptStudio.exec.crossDataTruncated', 'truncated', truncatedByBudget),
    })
  // Quality warnings don't raise the level of this line, since they follow as lines of their own.
  const level = failedForeign.length + truncatedByBudget.length > 0 ? 'warn' : 'info'
  return [{ level, message }, ...qualityWarnings.map((warning) => ({ level: 'warn' as const, message: warning }))]
}

/** One series for each timeframe that serves some of the requests. The one that serves the chart's serves unknown ones. */
async function fetchSymbol(text: string, requests: CrossSymbolRequests, run: RunSeries) {
  const symbol = await resolveRequestedSymbol(text)
  if (!symbol) return []
  const periods = parseRequestTimeframes(requests.timeframesBySymbol.get(text))
  // False when the script doesn't request this symbol in the chart's timeframe, otherwise the
  // parsed timeframe, which then joins the requested ones.
  const own = requests.symbolsOnChartTimeframe.has(text) && (parsePineTimeframe(run.timeframe) ?? DAY)
  const { code, market, type, sessionProfile } = symbol
  const instrument = { symbol: code, market, type, sessionProfile }
  const wanted = foreignSeriesFor(own ? [...periods, own] : periods, instrument, run, (id) =>
    isTimeframeSupported(symbol, id),
  )
  // The empty period added here is the key for requests whose timeframe isn't known before the
  // run.
  return Promise.all(
    wanted.map(async ({ timeframe, periods: served, startTime }) => ({
      ...(await fetchRequestedSeries({ symbol, timeframe, startTime }, run)),
      timeframe,
      instrument,
      periods: own && served.includes(own.period) ? [...served, ''] : served,
    })),
  )
}

/** Only the catalogue tells which instrument a script means, since it also knows the trading hours. */
async function resolveRequestedSymbol(text: string): Promise<StockInfo | null> {
  // An unresolved spelling leads to the next one. Any other error ends the search and reaches the
  // lane, which keeps it as the failure. An answer without an instrument also ends it, with null.
  for (const code of spellingsOfRequest(text)) {
    try {
      const { instrument } = await resolveInstrumentStatus({ code })
      return instrument ? catalogInstrumentToStockInfo(instrument) : null
    } catch (error) {
      if (!(error instanceof MarketInstrumentResolutionError)) throw error
    }
  }
  return null
}
