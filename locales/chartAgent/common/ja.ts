/**
 * Japanese texts shared across the `chartAgent` group; `listSeparator` is 、 and takes no space
 * after it.
 */
export default {
  beijingTime: '北京時間',
  localTime: '現地時間',
  undo: '元に戻す',
  copied: 'コピーしました',
  copyFailedHint: 'コピーできませんでした。文字を選択してコピーしてください。',
  listSeparator: '、',
  missing: '—',
  notProvided: '記載なし',
  loadingConversations: '会話を読み込み中…',
  loadMore: 'さらに表示',
  save: '保存',
  cancel: 'キャンセル',
}
