import type { CountryMarket } from '#packages/core/markets/marketCode.ts'
import type { WeekdayKey } from '#packages/core/markets/zones/zonedDate.ts'

type CountryProfileId = `${Lowercase<CountryMarket>}-stock-rth`

export type SessionProfileId =
  | 'cn-stock'
  | 'cn-futures-commodity'
  | 'cn-futures-cffex'
  | 'cn-futures-sge'
  | 'hk-stock'
  | 'us-stock-rth'
  | 'us-stock-extended'
  | CountryProfileId
  | 'forex-spot'
  | 'crypto-24x7'
  | 'intl-metals-spot'
  | 'intl-energy-spot'
  | 'cme-metals'
  | 'cme-energy'
  | 'cme-grains'
  | 'cme-index'

export function profileOfCountry(market: CountryMarket): SessionProfileId {
  return `${market.toLowerCase() as Lowercase<CountryMarket>}-stock-rth`
}

/** Minutes after local midnight, 0 to 1440. */
export interface SessionSegment {
  readonly startMinute: number
  readonly endMinute: number
}

/** The instants from `startMs` up to, not including, `endMs`. */
export interface SessionWindow {
  readonly startMs: number
  readonly endMs: number
}

/** A session that runs past midnight is two segments: one up to 1440, and one from 0 on the next weekday. */
export type WeeklySchedule = Readonly<Record<WeekdayKey, readonly SessionSegment[]>>

export interface SessionProfile {
  readonly label: SessionProfileId
  /** The zone in which the schedule and the holiday calendar are read. */
  readonly timezone: string
  readonly weeklySchedule: WeeklySchedule
  readonly is247?: boolean
  /** How long after each window's end the market still reports open. */
  readonly postCloseBufferMinutes?: number
  /**
   * The minutes after midnight at which hour bars end, ascending. They are derived from the bar grid; changing them
   * does not move any bar.
   */
  readonly customHourEndpoints?: readonly number[]
}

/** What is known of an instrument when its hours are asked for. A `StockInfo` fits. */
export interface SessionInstrument {
  symbol?: string | null
  /** Stands in for a missing `symbol`. */
  code?: string | null
  market?: string | null
  type?: string | null
  category?: string | null
  kind?: string | null
  sessionProfile?: string | null
}
