/** The figures of the account that a script reads as `strategy.<name>`. */
export const ACCOUNT_FIGURES = [
  'position_size',
  'position_avg_price',
  'equity',
  'netprofit',
  'openprofit',
  'closedtrades',
  'initial_capital',
  'grossprofit',
  'grossloss',
  'wintrades',
  'losstrades',
  'max_drawdown',
] as const

export type AccountFigure = (typeof ACCOUNT_FIGURES)[number]

/** The account of a strategy run, as the broker shows it to the script. */
export interface StrategyRuntime extends Record<AccountFigure, number> {
  /** The value of one price unit of one contract. */
  pointValue?: number
  tickSize?: number
}
