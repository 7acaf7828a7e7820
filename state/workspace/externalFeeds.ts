// Charts whose bars come from outside the workspace, as in a training drill. Loaders, the cloud merge and replay ask
// here before they touch a chart, and the bar service never fetches a symbol that was fed recently.
import { create } from 'zustand'
import { canonicalSymbolKey, symbolCodeKey, type KeyedSymbol } from '#packages/core/instruments/canonicalSymbolKey.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'

const MAX_RECENT_KEYS = 64

type SymbolRef = KeyedSymbol | string | null | undefined
type ExternalFeedHandler = (chartId: string, timeframe: string) => void

/** How the switch of a fed chart's timeframe stands. */
interface ExternalFeedStatus {
  switching: boolean
  error?: 'no-provider' | 'unavailable' | 'invalid-data' | null
  /** The timeframe that was asked for. */
  requested?: string
}

/** Maps the id of each fed chart to the canonical key of its symbol. */
export const externalFeedRegistry = create<{ charts: Record<string, string> }>(() => ({ charts: {} }))

export const chartInstrumentStatus = create<{ byChart: Record<string, ExternalFeedStatus> }>(() => ({ byChart: {} }))

/** Oldest first. A symbol stays here after its chart is detached, because requests for it may still be under way. */
const recentKeys = new Set<string>()
let handler: ExternalFeedHandler | null = null

onStartFresh(() => {
  externalFeedRegistry.setState({ charts: {} })
  chartInstrumentStatus.setState({ byChart: {} })
  recentKeys.clear()
  handler = null
})

export function attachExternalFeed(chartId: string, symbol: KeyedSymbol): void {
  for (const key of keysOf(symbol)) {
    recentKeys.delete(key)
    recentKeys.add(key)
  }
  for (const key of [...recentKeys].slice(0, -MAX_RECENT_KEYS)) recentKeys.delete(key)
  externalFeedRegistry.setState(({ charts }) => ({ charts: { ...charts, [chartId]: canonicalSymbolKey(symbol) } }))
}

export function detachExternalFeed(chartId: string): void {
  const { [chartId]: detached, ...charts } = externalFeedRegistry.getState().charts
  if (detached !== undefined) externalFeedRegistry.setState({ charts })
  setExternalFeedStatus(chartId, null)
}

export function isExternalFeedChart(chartId: string | null | undefined): boolean {
  return !!chartId && chartId in externalFeedRegistry.getState().charts
}

export function useIsExternalFeedChart(chartId: string | null | undefined): boolean {
  return externalFeedRegistry(({ charts }) => !!chartId && chartId in charts)
}

export function isExternalFeedSymbol(symbol: SymbolRef): boolean {
  return recentKeys.size > 0 && keysOf(symbol).some((key) => recentKeys.has(key))
}

export function isExternalFeed(chartId: string | null | undefined, symbol: SymbolRef): boolean {
  return isExternalFeedChart(chartId) || isExternalFeedSymbol(symbol)
}

export function setExternalFeedHandler(provided: ExternalFeedHandler | null): void {
  handler = provided
}

/** Returns true when the chart is fed. The caller then leaves its bars to the feed. */
export function requestExternalFeedTimeframe(chartId: string, timeframe: string): boolean {
  if (!isExternalFeedChart(chartId)) return false
  handler?.(chartId, timeframe)
  return true
}

export function setExternalFeedStatus(chartId: string, status: ExternalFeedStatus | null): void {
  const { [chartId]: previous, ...others } = chartInstrumentStatus.getState().byChart
  if (status) chartInstrumentStatus.setState({ byChart: { ...others, [chartId]: status } })
  else if (previous) chartInstrumentStatus.setState({ byChart: others })
}

function keysOf(symbol: SymbolRef): string[] {
  const codeKey = symbolCodeKey(symbol)
  return [canonicalSymbolKey(symbol), codeKey && `c:${codeKey}`].filter(Boolean)
}
