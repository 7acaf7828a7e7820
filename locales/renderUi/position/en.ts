/**
 * Labels position levels in English; stopLoss adds no plus, so {pct} brings its sign.
 */
export default {
  takeProfit: 'Take profit: {price} (+{pct}%)',
  entry: 'Entry: {price}',
  stopLoss: 'Stop loss: {price} ({pct}%)',
  stopLossProfit: 'Stop loss: {price} (+{pct}%)',
  riskReward: 'Risk/reward: {ratio}:1',
  quantity: 'Qty: {quantity}',
}
