/**
 * Tells Traditional Chinese users why a symbol has no candles; {timeframe} must keep its spelling.
 */
export default {
  noTimeframeData: '此標的沒有{timeframe}的 K 棒，請改選其他週期。',
  primaryCovered: '此市場已涵蓋，但尚未收到該標的的資料',
  timeframeUnsupported: '此標的不提供這個週期，請改選其他週期。',
  noData: '尚無行情資料',
  primaryOpened: '此市場已開放，但找不到該標的，請檢查代碼。',
  unsupportedLink: '沒有資料來源涵蓋此標的',
}
