// The charts' instruments are stored with the workspace, and the catalogue changes underneath them. These two hooks, which
// the page's root mounts, replace an instrument that is no longer listed and bring the record of a listed one up to date.
import { useEffect, useRef } from 'react'
import { t } from '#app/i18n/i18n.ts'
import { canonicalSymbolKey } from '#packages/core/instruments/canonicalSymbolKey.ts'
import { isSameInstrument } from '#packages/core/instruments/isSameInstrument.ts'
import { normalizeProviderBindings } from '#packages/core/instruments/readStockDetails.ts'
import type { ProviderBinding, StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { throwIfAborted } from '#packages/core/lifetime/abort.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { lowerText, trimmedText, upperText } from '#packages/core/records/trimmedText.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { DEFAULT_SYMBOL } from '#state/watchlist/watchlistItems.ts'
import type { AppState } from '#state/workspace/AppState.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { isExternalFeedSymbol } from '#state/workspace/externalFeeds.ts'
import { chartCellSymbol } from '#state/workspace/symbols/chartSlots.ts'
import { isSymbolFromAddress, updateChartSymbol } from '#state/workspace/symbols/openSymbol.ts'
import { catalogDisplayName } from './catalogInstrumentToStockInfo.ts'
import { instrumentDisplayName } from './instrumentNames.ts'
import {
  fetchInstrumentBindings,
  MarketInstrumentResolutionError,
  resolveInstrumentStatus,
} from './resolveInstrument.ts'

type SymbolSnapshot = Pick<AppState, 'currentSymbol' | 'watchlist' | 'chartOverrides'>
type StatusLookup = (symbol: StockInfo, signal: AbortSignal) => Promise<'active' | 'inactive' | 'unknown'>

interface SymbolReplacement {
  /** Null unless the current instrument is inactive. */
  replacement: StockInfo | null
  invalidOverrideIndices: number[]
}

const log = createLogger('CurrentSymbol')

/** Replaces an inactive current instrument and drops the inactive ones of the other charts, once for each account. */
export function useAutoSwitchInactiveSymbol({ enabled, accountKey }: { enabled: boolean; accountKey: string | null }) {
  const hasSymbol = useAppStore((state) => state.currentSymbol !== null)
  const doneFor = useRef<string | null | undefined>(undefined)
  useEffect(() => {
    if (!enabled) doneFor.current = undefined
    if (!enabled || !hasSymbol || doneFor.current === accountKey) return undefined
    const run = new AbortController()
    void switchInactiveSymbols(run.signal)
      .catch((error: unknown) => run.signal.aborted || log.warn('The instruments could not be checked', error))
      .then(() => run.signal.aborted || (doneFor.current = accountKey))
    return () => run.abort()
  }, [enabled, hasSymbol, accountKey])
}

/** Adds what the catalogue knows to the record of a chart's instrument, whenever the chart shows another one. */
export function useRefreshCurrentSymbolBinding(chartIndex: number, enabled = true): void {
  const symbol = useAppStore((state) => chartCellSymbol(state, chartIndex))
  const symbolKey = canonicalSymbolKey(symbol)
  // Opening the same instrument again, as from the watchlist, replaces its record with one that lacks the details. That of
  // an account's watchlist has a price step, but no lot.
  const hasDetails = symbol?.tickSize !== undefined && symbol.lotSize !== undefined
  useEffect(() => {
    if (!enabled || !symbolKey) return undefined
    const lookup = new AbortController()
    void refreshCurrentSymbolBinding(lookup.signal, chartIndex)
    return () => lookup.abort()
  }, [enabled, symbolKey, hasDetails, chartIndex])
}

export async function switchInactiveSymbols(signal: AbortSignal): Promise<void> {
  const before = useAppStore.getState()
  const { replacement, invalidOverrideIndices } = await findActiveSymbolReplacement(before, lookupCatalogStatus, signal)
  throwIfAborted(signal)
  // The record may have been refreshed in the meantime, so the instruments are compared and not the objects.
  const { currentSymbol, setCurrentSymbol, chartOverrides, setChartOverride } = useAppStore.getState()
  if (replacement && currentSymbol && isSameInstrument(currentSymbol, before.currentSymbol)) {
    setCurrentSymbol(replacement)
    const message = t('platformUi.hooks.symbolCatalog.autoSwitched', {
      name: instrumentDisplayName(currentSymbol) || currentSymbol.code,
    })
    eventBus.emit('store:toast', { type: 'info', message })
  }
  for (const index of invalidOverrideIndices) {
    if (isSameInstrument(chartOverrides[index], before.chartOverrides[index])) setChartOverride(index, null)
  }
  await replaceInactiveBorrowedSymbols(signal)
}

/** The watchlist may hold delisted instruments, and a chart that has borrowed one would keep it. */
async function replaceInactiveBorrowedSymbols(signal: AbortSignal): Promise<void> {
  const isShown = (symbol: StockInfo) =>
    Object.values(useAppStore.getState().chartSessions).some((session) => isSameInstrument(session.symbol, symbol))
  for (const [index, symbol] of Object.entries(useAppStore.getState().chartBorrowedSymbols)) {
    if (!isShown(symbol) || (await lookupCatalogStatus(symbol, signal)) !== 'inactive') continue
    for (const item of useAppStore.getState().watchlist) {
      if (isShown(item) || (await lookupCatalogStatus(item, signal)) !== 'active') continue
      throwIfAborted(signal)
      useAppStore.getState().lendChartSymbol(Number(index), item)
      break
    }
  }
}

/** The replacement is the first active item of the watchlist, or else the default instrument. */
export async function findActiveSymbolReplacement(
  { currentSymbol, watchlist, chartOverrides }: SymbolSnapshot,
  status: StatusLookup,
  signal: AbortSignal,
): Promise<SymbolReplacement> {
  let replacement: StockInfo | null = null
  if (currentSymbol && (await status(currentSymbol, signal)) === 'inactive') {
    for (const item of watchlist) {
      if (isSameInstrument(item, currentSymbol) || (await status(item, signal)) !== 'active') continue
      replacement = item
      break
    }
    replacement ??= DEFAULT_SYMBOL
  }
  const invalidOverrideIndices: number[] = []
  for (const [index, symbol] of Object.entries(chartOverrides)) {
    if ((await status(symbol, signal)) === 'inactive') invalidOverrideIndices.push(Number(index))
  }
  return { replacement, invalidOverrideIndices }
}

/**
 * A record from the watchlist or the address has neither hours nor a price step, so it gets those too. The name in an
 * address may be any.
 */
export async function refreshCurrentSymbolBinding(signal: AbortSignal, chartIndex = 0): Promise<void> {
  const symbol = chartCellSymbol(useAppStore.getState(), chartIndex)
  if (!symbol || isExternalFeedSymbol(symbol)) return
  const row = await fetchInstrumentBindings(symbol, signal)
  if (!row || signal.aborted) return
  const bindings = normalizeProviderBindings(row.providerBindings)
  const hasNewBindings =
    instrumentBindingFingerprint(bindings) !== instrumentBindingFingerprint(symbol.providerBindings)
  updateChartSymbol(chartIndex, canonicalSymbolKey(symbol), {
    instrumentId: row.instrumentId,
    sessionProfile: row.sessionProfile,
    tickSize: row.priceTick,
    lotSize: row.lotSize,
    currency: row.currency,
    ...(isSymbolFromAddress(symbol) && { name: catalogDisplayName(row) }),
    supportedIntervals: [...(row.dataPlan?.intervals ?? [])],
    ...(hasNewBindings && { providerBindings: bindings }),
    ...(bindings.length > 0 && { adjustmentSupported: row.dataPlan?.adjustmentSupported }),
  })
}

/** Two lists have the same fingerprint when they differ only in letter case, surrounding spaces and order. */
export function instrumentBindingFingerprint(bindings: readonly ProviderBinding[] = []): string {
  const entries = bindings.map((binding) => ({
    source: lowerText(binding.source),
    exchange: upperText(binding.exchange),
    sourceSymbol: trimmedText(binding.sourceSymbol),
    capabilities: (binding.capabilities ?? []).map(lowerText).filter(Boolean).sort(),
    quality: lowerText(binding.quality),
  }))
  const nameOf = ({ source, exchange, sourceSymbol }: (typeof entries)[number]) =>
    `${source}:${exchange}:${sourceSymbol}`
  return JSON.stringify(entries.sort((a, b) => nameOf(a).localeCompare(nameOf(b))))
}

/** An instrument that the catalogue cannot name is not thereby delisted, and must not end the search for an active one. */
export const lookupCatalogStatus: StatusLookup = async (symbol, signal) => {
  if (isExternalFeedSymbol(symbol)) return 'unknown'
  try {
    return (await resolveInstrumentStatus(symbol, undefined, signal)).status
  } catch (error) {
    if (error instanceof MarketInstrumentResolutionError) return 'unknown'
    throw error
  }
}
