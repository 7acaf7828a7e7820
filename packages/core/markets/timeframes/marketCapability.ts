// These lists spell hour, day, week and month by their legacy aliases: compare through `normalizeTimeframe`.
import { EDITION_COUNTRY_STOCK_MARKETS } from '#packages/core/markets/edition.ts'
import type { MarketCode } from '#packages/core/markets/marketCode.ts'

type Timeframes = readonly string[]

const DAILY_TFS: Timeframes = ['1D', '1W', '1M', '1q', '1y']

/**
 * Empty, so spreading it into `OVERSEAS_TFS` adds nothing at present.
 */
export const SECOND_TFS: Timeframes = []
export const MINUTE_TFS: Timeframes = ['1m', '5m', '15m', '30m', '60m']
export const MULTI_HOUR_TFS: Timeframes = ['2h', '4h', '6h', '8h', '12h']
export const INTRADAY_TFS: Timeframes = [...MINUTE_TFS, ...MULTI_HOUR_TFS]
export const ASIA_MULTI_HOUR_TFS: Timeframes = ['2h', '4h']
export const ASIA_INTRADAY_TFS: Timeframes = [...MINUTE_TFS, ...ASIA_MULTI_HOUR_TFS]

const LONG_SESSION_TFS: Timeframes = [...INTRADAY_TFS, ...DAILY_TFS]
const OVERSEAS_TFS: Timeframes = [...SECOND_TFS, ...ASIA_INTRADAY_TFS, ...DAILY_TFS]
/**
 * The one list here with `intraday`, so a market offers that view only by pointing at this list.
 */
const CHINA_TFS: Timeframes = ['intraday', ...ASIA_INTRADAY_TFS, ...DAILY_TFS]

export const BINANCE_TFS = LONG_SESSION_TFS
/**
 * Derived by filtering, so a timeframe added to the Binance list appears here too unless it is
 * `8h`.
 */
export const OKX_TFS: Timeframes = BINANCE_TFS.filter((timeframe) => timeframe !== '8h')
/**
 * When the edition has no country stock markets this is empty, and JP, IN and TW stay in the map
 * with nothing to offer.
 */
export const COUNTRY_STOCK_TFS: Timeframes = EDITION_COUNTRY_STOCK_MARKETS.size > 0 ? OVERSEAS_TFS : []

/**
 * `satisfies` makes the compiler demand a list for each `MarketCode`. The map is keyed by plain
 * strings, so a lookup with another text gives undefined.
 */
export const MARKET_SUPPORTED_TIMEFRAMES: ReadonlyMap<string, Timeframes> = new Map(
  Object.entries({
    SH: CHINA_TFS,
    SZ: CHINA_TFS,
    BJ: CHINA_TFS,
    SSE: CHINA_TFS,
    SZSE: CHINA_TFS,
    HK: CHINA_TFS,
    CSI: DAILY_TFS,
    US: OVERSEAS_TFS,
    KR: OVERSEAS_TFS,
    FX: OVERSEAS_TFS,
    JP: COUNTRY_STOCK_TFS,
    IN: COUNTRY_STOCK_TFS,
    TW: COUNTRY_STOCK_TFS,
    FUTURES: LONG_SESSION_TFS,
  } satisfies Record<MarketCode | 'SSE' | 'SZSE', Timeframes>),
)
