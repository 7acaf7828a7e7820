/**
 * Japanese texts for recorded days; `changes` names each kind in words.
 */
export default {
  empty: 'まだ記録がありません',
  count: '保有{n}銘柄',
  changes: '新規{added} · 手仕舞い{cleared} · 買い増し{increased} · 一部売却{reduced}',
  more: '以前の記録',
  failed: '記録した日を読み込めませんでした',
}
