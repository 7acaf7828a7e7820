/**
 * Simplified Chinese market names and backtest notes; no space follows {market}, since its labels
 * end in Chinese characters.
 */
export default {
  marketAShare: 'A股',
  marketHk: '港股',
  marketUsStock: '美股',
  marketFutures: '期货',
  marketForex: '外汇',
  marketCrypto: '加密货币',
  marketCommodity: '大宗商品',
  marketUnknown: '其他市场',
  timeframeAdjusted: '{market}不支持 {from} 周期，已改用 {to}。',
  shortOnlyAdjustment: '仅做空：做多信号不会开仓。',
}
