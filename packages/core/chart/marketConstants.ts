/** Annualises a figure when the spacing of its bars is not known. */
export const TRADING_DAYS_PER_YEAR = 252

/** What the data source is taken to offer until the remote configuration says otherwise. */
export const DATA_SOURCE_CAPABILITY_DEFAULTS = {
  history: { aShareMinutes: true, etfMinutes: true, indexMinutes: true, futuresMinutes: true },
} as const
