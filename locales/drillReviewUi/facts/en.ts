/**
 * English labels for one round's facts; `{n}` takes the round number.
 */
export default {
  round: 'Round {n}',
  side: 'Side',
  entryPrice: 'Entry',
  exitPrice: 'Exit',
  size: 'Size',
  tradeReturn: 'Trade',
  accountReturn: 'Account',
  holdingBars: 'Bars held',
}
