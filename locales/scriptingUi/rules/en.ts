/**
 * States the backtest's market assumptions in English. With an unknown contract multiplier, a
 * 5-point gain on one contract counts as 5.
 */
export default {
  matchingSemantics: 'By default a market order fills at the open of the next bar.',
  noMarketLimits: 'The backtest does not simulate T+1, price limits or limits on short sales.',
  tickSize: 'The tick size is {tick}.',
  noContractMultiplier: 'The contract multiplier is unknown, so P&L counts 1 for each point.',
  noMinuteData: 'This instrument has no intraday bars.',
}
