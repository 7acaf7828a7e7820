/**
 * Gives the Japanese caveats for backtest results and bar repairs. Slots are found by name, not by
 * position, so word order may differ from English: degradedSevere puts {total} before {degraded},
 * and 200 and 30 read "200 本中 30 本". Counters such as 本 and 件 are in the text, so the values are
 * plain numbers.
 */
export default {
  onCloseAssumption: '注文はシグナルが出た足の終値で約定します。実際の取引ではこの価格で約定できるとは限りません。',
  unsupportedParams: 'スクリプトの次の引数は無効です：{params}。',
  paramCurrency: 'currency（通貨換算なし）',
  paramCloseEntriesRule: 'close_entries_rule（決済の順序）',
  exitWithoutTriggers: '損切り・利確・トレールの指定がない決済注文 {count} 件を無視しました。',
  marginCallBar: '{bar} 本目の足で証拠金が不足し、数量 {qty} を強制決済しました。',
  riskHaltBar: '{bar} 本目の足でリスクルールにより取引を停止しました。',
  pendingOrdersAtEnd: '終了時点で {count} 件の注文が未約定です。',
  openPositionAtEnd: '終了時点で {qty} のポジションが残っており、収益には含まれません。',
  barNan: '足 {index} に価格がないため、値動きのない足に置き換えました。',
  barNegative: '足 {index} の価格が 0 以下のため、値動きのない足に置き換えました。',
  barHighLowSwapped: '足 {index} の高値 {high} が安値 {low} を下回っていたため入れ替えました。',
  capitalLost: '{date}に資金をすべて失っています。実際の口座では取引を続けられません。',
  engineWarning: 'スクリプトの一部が記述どおりに実行されませんでした：{message}',
  barsRepaired: '価格に異常のある足 {count} 本を修復しました。詳細はコンソールをご覧ください。',
  degradedSevere:
    '{total} 本中 {degraded} 本（{pct}%）の足に実際の高値・安値がなく、損切りと利確の結果は信頼できません。',
  degradedMinor: '{degraded} 本（{pct}%）の足に実際の高値・安値がなく、約定に影響する可能性があります。',
  lookahead:
    'このスクリプトは未来の価格を参照している可能性があります（request.security の lookahead がオン）。実際の取引でこの結果は得られません。',
}
