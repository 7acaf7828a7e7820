/**
 * Labels position levels in Traditional Chinese; only gain texts write a plus.
 */
export default {
  takeProfit: '停利: {price} (+{pct}%)',
  entry: '進場: {price}',
  stopLoss: '停損: {price} ({pct}%)',
  stopLossProfit: '停損: {price} (+{pct}%)',
  riskReward: '風報比: {ratio}:1',
  quantity: '數量: {quantity}',
}
