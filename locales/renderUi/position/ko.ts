/**
 * Labels position levels in Korean; {ratio} is always set against 1.
 */
export default {
  takeProfit: '익절: {price} (+{pct}%)',
  entry: '진입: {price}',
  stopLoss: '손절: {price} ({pct}%)',
  stopLossProfit: '손절: {price} (+{pct}%)',
  riskReward: '손익비: {ratio}:1',
  quantity: '수량: {quantity}',
}
