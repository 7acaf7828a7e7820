/**
 * Japanese reasons why a range cannot be selected: interval or instrument.
 */
export default {
  selectionInterval: 'この時間足では範囲を選べません。この銘柄が対応する時間足に切り替えてください。',
  selectionMarket: 'この銘柄ではまだ範囲を選べません。そのまま質問してください。',
}
