import type { AgentChartScope } from '#packages/core/agent/AgentCapabilities.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'

/** What a service covers that doesn't tell its scope: the stocks and indices of the mainland. */
const DEFAULT_INSTRUMENT = /^cn\.(?:stock|index)\.(?:sse|szse|bse)\.[a-z0-9_-]{3,24}$/
const DEFAULT_INTERVALS = ['1w', '1d', '1h', '60m', '30m', '15m']
const OTHER_SPELLINGS: Record<string, string> = { '60m': '1h', '1M': '1mo' }

type InstrumentSupport = 'ok' | 'interval' | 'market'

let publishedScope: AgentChartScope | null = null
onStartFresh(() => publishAgentChartScope(undefined))

/** The charts that the service has said it covers, or null while it has said nothing. */
export function getAgentChartScope(): AgentChartScope | null {
  return publishedScope
}

export function publishAgentChartScope(scope: AgentChartScope | undefined): void {
  publishedScope = scope ?? null
}

/** Whether the agent can answer about an instrument on a timeframe, and which of the two it lacks. */
export function checkInstrumentSupport(
  instrumentId: string,
  interval: string,
  scope = publishedScope,
): InstrumentSupport {
  const market = marketOf(instrumentId, scope)
  if (!market) return 'market'
  const spelling = scope && Object.hasOwn(OTHER_SPELLINGS, interval) ? OTHER_SPELLINGS[interval]! : interval
  return market.intervals.includes(spelling) ? 'ok' : 'interval'
}

export function supportedIntervalsFor(instrumentId: string, scope = publishedScope): readonly string[] {
  return marketOf(instrumentId, scope)?.intervals ?? []
}

function marketOf(instrumentId: string, scope: AgentChartScope | null): { intervals: readonly string[] } | undefined {
  if (!scope) return DEFAULT_INSTRUMENT.test(instrumentId) ? { intervals: DEFAULT_INTERVALS } : undefined
  return scope.markets.find(({ idPrefixes }) => idPrefixes.some((prefix) => instrumentId.startsWith(prefix)))
}
