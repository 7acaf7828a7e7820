import { t, type PageText } from '#app/i18n/i18n.ts'
import { catalogInstrumentToStockInfo } from '#market-data/instruments/catalogInstrumentToStockInfo.ts'
import { isTimeframeSupported } from '#market-data/instruments/isTimeframeSupported.ts'
import { MarketInstrumentResolutionError, resolveInstrumentStatus } from '#market-data/instruments/resolveInstrument.ts'
import { sliceBars } from '#packages/core/bars/BarColumns.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { parseRequestTimeframes, sourceTimeframeOf } from '#pine/backtest/requestedBars.ts'
import { parsePineTimeframe } from '#pine/engine/pineTimeframe.ts'
import { MAX_AUXILIARY_BARS } from '#pine/limits.ts'
import type { PineBarSeries } from '#pine/PineExecuteOptions.ts'
import { spellingsOfRequest } from '#pine/runtime/requests/requestedSymbol.ts'
import type { CrossSymbolRequests } from '#pine/reading/requests/CrossSymbolPreflight.ts'
import type { RunLogLine } from '#scripts/run/RunBars.ts'
import { fetchRequestedSeries, type RunSeries } from './fetchRequestedSeries.ts'

const PARALLEL_FETCHES = 4
const DAY = parsePineTimeframe('D')!

export interface CrossSymbolLoad {
  /** By the text with which the script asks. Each series has its own timeframe, and is not aligned to the chart's. */
  map: Map<string, PineBarSeries>
  foreignSymbols: string[]
  failedForeign: string[]
  /** The symbols that lack their older bars, or all bars, because the budget was used up. */
  truncatedByBudget: string[]
  qualityWarnings: PageText[]
  /** Why one of them could not be read. */
  failure?: unknown
}

const log = createLogger('CrossSymbols')

/** `reservedAuxiliaryBars` are the bars that the run's lower timeframes already take of the engine's limit. */
export async function loadCrossSymbolCandles(
  foreignSymbols: string[],
  requests: CrossSymbolRequests,
  run: RunSeries,
  reservedAuxiliaryBars = 0,
): Promise<CrossSymbolLoad> {
  const fetched = new Map<string, Awaited<ReturnType<typeof fetchSymbol>>>()
  let failure: unknown
  const waiting = foreignSymbols.values()
  const runLane = async () => {
    for (const text of waiting) {
      try {
        fetched.set(text, await fetchSymbol(text, requests, run))
      } catch (error) {
        log.warn(`The bars of ${text} could not be loaded.`, messageOf(error))
        failure = error
      }
    }
  }
  await Promise.all(Array.from({ length: PARALLEL_FETCHES }, runLane))

  // The budget is dealt out afterwards, so that the outcome doesn't depend on which answer came first.
  const load: CrossSymbolLoad = {
    map: new Map(),
    foreignSymbols,
    failedForeign: [],
    truncatedByBudget: [],
    qualityWarnings: [],
    failure,
  }
  let budget = Math.max(0, MAX_AUXILIARY_BARS - reservedAuxiliaryBars)
  for (const text of foreignSymbols) {
    const series = fetched.get(text)
    const warning = series?.quality.warning
    if (warning) load.qualityWarnings.push(() => `${text}: ${warning()}`)
    if (!series?.bars.length || series.quality.blocked) {
      load.failedForeign.push(text)
      continue
    }
    const { bars, timeframe, instrument, isCutShort } = series
    const keptCount = Math.min(bars.length, budget)
    budget -= keptCount
    if (isCutShort || keptCount < bars.length) load.truncatedByBudget.push(text)
    if (keptCount > 0)
      load.map.set(text, { bars: sliceBars(bars, bars.length - keptCount, bars.length), timeframe, instrument })
  }
  return load
}

export function describeCrossSymbolLoad(load: CrossSymbolLoad): RunLogLine[] {
  const { map, foreignSymbols, failedForeign, truncatedByBudget, qualityWarnings } = load
  if (foreignSymbols.length === 0) return []
  const part = (key: string, name: string, items: string[]) =>
    items.length > 0 ? t(key, { [name]: items.join(', ') }) : ''
  // The line stays in the log, and must not hold the bars there.
  const timeframes = [...map].map(([text, { timeframe }]) => `${text}@${timeframe}`)
  const message = () =>
    t('scriptStudio.exec.crossData', {
      loaded: timeframes.length,
      total: foreignSymbols.length,
      tfHint: part('scriptStudio.exec.crossDataTfHint', 'tfHint', timeframes),
      failed: part('scriptStudio.exec.crossDataFailed', 'failed', failedForeign),
      truncated: part('scriptStudio.exec.crossDataTruncated', 'truncated', truncatedByBudget),
    })
  const level = failedForeign.length + truncatedByBudget.length > 0 ? 'warn' : 'info'
  return [{ level, message }, ...qualityWarnings.map((warning) => ({ level: 'warn' as const, message: warning }))]
}

async function fetchSymbol(text: string, requests: CrossSymbolRequests, run: RunSeries) {
  const symbol = await resolveRequestedSymbol(text)
  if (!symbol) return undefined
  const periods = parseRequestTimeframes(requests.timeframesBySymbol.get(text))
  if (requests.symbolsOnChartTimeframe.has(text)) periods.push(parsePineTimeframe(run.timeframe) ?? DAY)
  const timeframe = sourceTimeframeOf(periods, (id) => isTimeframeSupported(symbol, id))
  const { code, market, type, sessionProfile } = symbol
  const instrument = { symbol: code, market, type, sessionProfile }
  return { ...(await fetchRequestedSeries({ symbol, timeframe }, run)), timeframe, instrument }
}

/** Only the catalogue tells which instrument a script means, since it also knows the trading hours. */
async function resolveRequestedSymbol(text: string): Promise<StockInfo | null> {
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
