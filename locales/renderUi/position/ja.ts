/**
 * Labels position levels in Japanese; stopLossProfit adds the plus for a gain.
 */
export default {
  takeProfit: '利確: {price} (+{pct}%)',
  entry: 'エントリー: {price}',
  stopLoss: '損切り: {price} ({pct}%)',
  stopLossProfit: '損切り: {price} (+{pct}%)',
  riskReward: 'リスクリワード比: {ratio}:1',
  quantity: '数量: {quantity}',
}
