/**
 * Japanese texts for the rows to be recorded; `codeHint` is a code and stays untranslated.
 */
export default {
  codeHint: '600519.SH',
  title: '{day}に記録する銘柄',
  unverified: '似た名称から判定',
  conflict: '画像ごとに異なります：{values}',
  quantityOf: '{name}の数量',
  costOf: '{name}の取得単価',
}
