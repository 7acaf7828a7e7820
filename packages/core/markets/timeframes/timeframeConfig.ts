export const MINUTES_PER_HOUR = 60
export const MINUTES_PER_DAY = 1440

interface TimeframeConfig {
  /** The label in Chinese. Screens show the result of `translateTimeframeLabel`. */
  label: string
  /** Nominal for months and longer: good for ordering and budgeting, not for finding where a bar ends. */
  minutes: number
  seconds?: number
}

/** Spellings that stored data and the markets' timeframe lists still carry. Case matters: "1M" is a month. */
export const LEGACY_TIMEFRAME_ALIASES: ReadonlyMap<string, string> = new Map([
  ['60m', '1h'],
  ['1D', '1d'],
  ['1W', '1w'],
  ['1M', '1mo'],
])

const CANONICAL_TIMEFRAMES = new Map<string, TimeframeConfig>([
  ['intraday', { label: '分时', minutes: 0 }],
  ['call_auction', { label: '集合竞价', minutes: 0 }],
  ['1s', { label: '1秒', minutes: 0, seconds: 1 }],
  ['1m', { label: '1分', minutes: 1 }],
  ['5m', { label: '5分', minutes: 5 }],
  ['15m', { label: '15分', minutes: 15 }],
  ['30m', { label: '30分', minutes: 30 }],
  ['1h', { label: '1小时', minutes: 60 }],
  ['2h', { label: '2时', minutes: 120 }],
  ['4h', { label: '4时', minutes: 240 }],
  ['6h', { label: '6时', minutes: 360 }],
  ['8h', { label: '8时', minutes: 480 }],
  ['12h', { label: '12时', minutes: 720 }],
  ['1d', { label: '日线', minutes: 1440 }],
  ['1w', { label: '周线', minutes: 10_080 }],
  ['1mo', { label: '月线', minutes: 43_200 }],
  ['1q', { label: '季线', minutes: 129_600 }],
  ['1y', { label: '年线', minutes: 525_600 }],
])

/** The aliases come last, so that a search by duration finds the canonical identifier. */
export const TIMEFRAME_CONFIG: ReadonlyMap<string, TimeframeConfig> = new Map([
  ...CANONICAL_TIMEFRAMES,
  ...[...LEGACY_TIMEFRAME_ALIASES].map(([alias, id]) => [alias, CANONICAL_TIMEFRAMES.get(id)!] as const),
])
