/**
 * Traditional Chinese market names and backtest notes; commodities are 原物料 and short selling is
 * 放空.
 */
export default {
  marketAShare: 'A股',
  marketHk: '港股',
  marketUsStock: '美股',
  marketFutures: '期貨',
  marketForex: '外匯',
  marketCrypto: '加密貨幣',
  marketCommodity: '原物料',
  marketUnknown: '其他市場',
  timeframeAdjusted: '{market}不支援 {from} 週期，已改用 {to}。',
  shortOnlyAdjustment: '僅放空：做多訊號不會開倉。',
}
