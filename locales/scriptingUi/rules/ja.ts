/**
 * States the backtest's market assumptions in Japanese; {tick} sits directly between the words,
 * without spaces.
 */
export default {
  matchingSemantics: '成行注文はデフォルトで次の足の始値で約定します。',
  noMarketLimits: 'バックテストではT+1、値幅制限、空売り規制を考慮しません。',
  tickSize: '呼値は{tick}です。',
  noContractMultiplier: '取引単位が不明なため、損益は1ポイントを1として計算します。',
  noMinuteData: 'この銘柄には分足データがありません。',
}
