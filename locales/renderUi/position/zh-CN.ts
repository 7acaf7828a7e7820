/**
 * Labels position levels in Simplified Chinese; only gain texts write a plus.
 */
export default {
  takeProfit: '止盈: {price} (+{pct}%)',
  entry: '入场: {price}',
  stopLoss: '止损: {price} ({pct}%)',
  stopLossProfit: '止损: {price} (+{pct}%)',
  riskReward: '盈亏比: {ratio}:1',
  quantity: '数量: {quantity}',
}
