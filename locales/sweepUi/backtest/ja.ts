/**
 * Japanese market names and backtest adjustment notes; {from} is the timeframe asked for and {to}
 * the one used.
 */
export default {
  marketAShare: '中国A株',
  marketHk: '香港株',
  marketUsStock: '米国株',
  marketFutures: '先物',
  marketForex: '為替',
  marketCrypto: '暗号資産',
  marketCommodity: 'コモディティ',
  marketUnknown: 'その他の市場',
  timeframeAdjusted: '{market}では{from}を利用できないため、{to}を使用しました。',
  shortOnlyAdjustment: 'ショートのみ：ロングのシグナルでは新規建てしません。',
}
