import type { Quality } from './bars.ts'

/** A row, keyed by the dataset's column names. Dates are written YYYYMMDD. */
export type ReferenceRow = Record<string, unknown>

export interface ReferenceReply {
  dataset: string
  /** None for a day without data, and for today until its figures are settled. */
  rows: ReferenceRow[]
  quality: Quality
  partial: boolean
  /** The dates that were looked at, YYYYMMDD; absent in a dataset without dates. */
  coverageBegin?: string
  coverageEnd?: string
  /** When just one date was looked at. */
  tradeDate?: string
}
