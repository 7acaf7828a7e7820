/**
 * Japanese board settings title and the question before unsaved text is dropped.
 */
export default {
  title: 'ランキング設定',
  bioDiscardTitle: '自己紹介の変更を破棄しますか？',
  bioDiscardMessage: '変更した自己紹介はまだ保存されていません。',
  bioDiscardConfirm: '破棄',
  bioDiscardCancel: '編集を続ける',
}
