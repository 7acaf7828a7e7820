/**
 * Japanese texts for opening, listing and renaming conversations. conversationLoadFailed and
 * historyFailed read the same here, yet both keys must stay.
 */
export default {
  newTitle: '新しい会話',
  conversationGone: 'この会話はもうありません',
  conversationUnreadable: 'エージェントはこの会話を開けません',
  conversationLoadFailed: '会話を読み込めませんでした',
  pointerNotSaved: '会話は開いていますが、再読み込み後は探し直す必要があります',
  listUnsupported: 'ここでは会話を一覧できません',
  projectUnreadable: 'このプロジェクトは存在しません',
  historyFailed: '会話を読み込めませんでした',
  titleInvalid: '名前は1〜80文字で入力してください',
  updateFailed: '変更を保存できませんでした',
}
