/**
 * Words short Japanese notices for copying, watchlist duplicates and script forks. Forking is
 * rendered as 複製, distinct from コピー for copying.
 */
export default {
  flowFailed: '操作に失敗しました',
  copied: 'コピーしました',
  copiedWithLabel: '{label}をコピーしました',
  copyFailed: 'コピーできませんでした',
  copyFailedWithReason: 'コピーできませんでした：{reason}',
  watchlistDuplicate: '{name}はすでにウォッチリストにあります',
  forkSuccessTitle: 'スクリプトを複製しました',
  forkSuccessDesc: 'マイスクリプトに保存しました。',
  forkEmpty: '複製できるコードがありません',
  forkFailed: '複製できませんでした',
}
