// What the agent is told of a finished question, so that it can say what was good and what was not. Prices are plain,
// percentages have two decimals, times are milliseconds.

export interface EvaluatedTrade {
  /** The number of its round. */
  n: number
  side: 'long' | 'short'
  entryMode: string
  sizePct: number
  plan: { entry?: number; stop: number; target: number }
  /** How far stop and target lay from the fill. A quick trade has neither. */
  stopPct?: number
  targetPct?: number
  rr?: number
  /** The average range of a day before the entry. */
  atrPct?: number
  /** Where the fill lay in the range of the 20 days before, from 0 at its low to 1 at its high. */
  rangePos?: number
  prior20Pct?: number
  waitBars: number
  planEdits: number
  fill: { price: number; timeMs: number }
  exit: { price: number; timeMs: number; reason: string }
  returnPct: number
  accountReturnPct?: number
  realizedR?: number
  /** The best and the worst that the price offered while the trade was open. */
  mfePct: number
  maePct: number
  holdingBars: number
  ops: EvaluatedOp[]
}

export interface EvaluatedOp {
  kind: 'add' | 'reduce' | 'amend'
  timeMs: number
  price?: number
  sizePct?: number
  stop?: number
  target?: number
}

export interface EvaluatedQuestion {
  questionNo: number
  official: boolean
  symbol?: { code: string; market: string; name: string }
  interval: string
  adjustment: 'qfq' | 'hfq' | 'raw'
  windowFromMs: number
  windowToMs: number
  bars: number
  finishReason?: string
  returnPct?: number
  maxDrawdownPct?: number
  tradeCount: number
  winCount: number
  unfilledCount?: number
  /** The numbers of the rounds whose order never filled. */
  unfilledRounds?: number[]
  omittedTrades?: number
  trades: EvaluatedTrade[]
}
