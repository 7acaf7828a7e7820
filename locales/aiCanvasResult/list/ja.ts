/**
 * Japanese stock list text; partial puts {listed} before {total}, and remaining stocks and rows
 * are counted separately.
 */
export default {
  title: '銘柄一覧',
  symbol: '銘柄',
  held: '保有',
  more: 'あと{n}銘柄',
  moreRows: 'あと{n}行',
  partial: '先頭の{listed}銘柄だけを表示しています（全{total}銘柄）',
  showAll: '{n}銘柄を表示',
  hideAll: '閉じる',
  empty: '該当銘柄なし',
  openAria: 'メインチャートで{name}を開く',
}
