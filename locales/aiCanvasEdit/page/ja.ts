/**
 * Japanese canvas editor text for save states and undo; corner brackets set {name} off from the
 * sentence.
 */
export default {
  unsaved: 'キャンバス「{name}」',
  name: 'キャンバス名',
  params: 'ブロックの設定',
  undo: '元に戻す',
  undoFull: 'キャンバスがいっぱいのため「{name}」を戻せません',
  saved: '保存済み',
  dirty: '未保存',
  saving: '保存中…',
  saveFailed: '保存に失敗',
  result: '結果を見る',
  blockRemoved: '「{name}」を外しました',
}
