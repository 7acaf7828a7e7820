/*
 * Turns an instrument id into its full record. Records already held by the charts or the watchlist
 * are taken first, which saves a search; otherwise the catalogue is searched keyword by keyword
 * until one result has the very id.
 */
import { t } from '#app/i18n/i18n.ts'
import { searchUniverse } from '#market-data/instruments/searchUniverse.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { createAbortError } from '#packages/core/lifetime/abort.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { lowerText } from '#packages/core/records/trimmedText.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'

const SEARCH_ROWS = 20

const log = createLogger('AgentActions')

/**
 * Finds the record of an instrument that the agent has named: among those that the workspace holds, else in the
 * catalogue. `hints` are texts that the search knows, such as its symbol.
 */
export async function resolveSwitchTarget(
  instrumentId: string,
  hints: readonly string[],
  signal: AbortSignal | undefined,
): Promise<StockInfo | undefined> {
  const id = lowerText(instrumentId)
  if (!id) return undefined
  // Only the id decides, regardless of case. A search hit that merely resembles the keyword is
  // passed over.
  const isTarget = (stock: StockInfo | null | undefined) => !!stock && lowerText(stock.instrumentId) === id
  const { currentSymbol, chartOverrides, chartTransientOverrides, watchlist } = useAppStore.getState()
  const charts = [currentSymbol, ...Object.values(chartOverrides), ...Object.values(chartTransientOverrides)]
  const held = charts.find(isTarget) ?? watchlist.find(isTarget)
  if (held) return held

  // Hints come first and the last part of the id follows, with blanks and repeats dropped. The
  // hints ' ABC ' and '' with the id 'x.abc' give 'ABC' and 'abc'; an id without a dot is used
  // whole.
  const keywords = new Set([...hints.map((hint) => hint.trim()), id.split('.').at(-1)!].filter(Boolean))
  for (const keyword of keywords) {
    if (signal?.aborted) throw createAbortError(t('chartAgent.symbolSwitch.stopped'))
    try {
      const { items } = await searchUniverse({ keyword, limit: SEARCH_ROWS }, signal)
      const found = items.find(isTarget)
      if (found) return found
    } catch (failure) {
      // One failed search doesn't end the lookup; the next keyword still gets its turn.
      log.warn('A search for the target of a symbol switch failed', failure)
    }
  }
  return undefined
}
