export const STATIC_BARS_SCHEMA = 1

export interface StaticBarsManifest {
  schema: typeof STATIC_BARS_SCHEMA
  /** The pattern contains `{instrument_id}` and the `{version}` of the instrument's market. */
  hot_pattern: string
  /** The pattern contains `{instrument_id}` and a year's `{hash8}` from the hot file. */
  cold_pattern: string
  markets: Record<string, { version: string; trade_date: string; generated_at: string }>
}

/** Closed daily bars in columns: start in ms, open, high, low, close, volume and turnover. */
export interface StaticBarsFile extends Record<'t' | 'o' | 'h' | 'l' | 'c' | 'v' | 'a', number[]> {
  schema: typeof STATIC_BARS_SCHEMA
  instrument_id: string
  interval: '1d'
}

/** The recent years. The cold files, oldest first, and then this one make the whole history. */
export interface StaticHotFile extends StaticBarsFile {
  /**
   * The files hold raw prices. A point gives the factor that makes them backward-adjusted from its time on; divided by
   * the last factor, they are forward-adjusted. The points are in time order. `adjustPrice` applies a factor.
   */
  adj: { type: 'qfq' | 'none'; points: [timeMs: number, factor: number][]; degraded: boolean }
  tz_offset_min: number
  trade_date?: string
  /** Each earlier year, and the content hash of its cold file. */
  hist: Record<string, string>
}

/** Two more than the prices themselves have, so that even a small payout shows in every price before it. */
const ADJUSTED_PARTS = 10_000

/** Service and page adjust prices alike, so that a bar is the same wherever it comes from. */
export function adjustPrice(price: number, factor: number): number {
  return factor === 1 ? price : Math.round(price * factor * ADJUSTED_PARTS) / ADJUSTED_PARTS
}
