/** The data service's paths. Those marked "wrapped" reply with a `Success`; the others reply with the bare record. */
export const DATA_ROUTES = {
  readiness: '/readyz',
  bars: '/v5/k/bars',
  quotes: '/v5/k/quotes',
  patterns: '/v5/k/patterns',
  wyckoff: '/v5/k/wyckoff',
  resonance: '/v5/k/resonance',
  /** With `?market=CN`. */
  marketQuotes: '/v5/k/quotes:snapshot',
  marketOverview: '/v5/k/market-overview',
  rankCategories: '/v5/k/market-rank-categories',
  marketRank: '/v5/k/market-rank',
  plateMembers: '/v5/k/plate-members',
  dailyCloses: '/v5/k/daily-closes',
  dragonBoard: '/v5/k/dragon/board',
  dragonHistory: '/v5/k/dragon/history',
  dragonEntry: '/v5/k/dragon/entry',
  /** Wrapped. A page of the catalogue; with `/<instrumentId>`, one instrument. */
  instruments: '/v5/k/instruments',
  /** Wrapped. */
  resolve: '/v5/k/instruments:resolve',
  /** Wrapped. */
  search: '/v5/k/instruments:search',
  /** Wrapped. */
  capabilities: '/v5/k/capabilities',
  /** Wrapped. With `/<dataset>`, and the dataset's filters as the query. */
  reference: '/v5/k/reference',
  /** The manifest's patterns are relative to this. */
  staticManifest: '/v5/k/static/manifest.json',
  stream: '/v5/realtime/sse',
  /** Wrapped. */
  subscribe: '/v5/realtime/sse/subscribe',
} as const

/** How old the service says that a reply is. Only the market-wide routes tell, in headers. */
export interface DataKlineMeta {
  stale: boolean
  fetchedAtMs: number | null
}

export interface Success<Data> {
  success: true
  data: Data
}

export interface Failure {
  error: { code: string; message: string }
}

export type ServiceHealth = 'ok' | 'degraded' | 'unavailable'

export interface ReadinessReply {
  status: ServiceHealth
  dependencies: { data: ServiceHealth }
}
