/**
 * Japanese text for deleting a canvas and undoing that; it warns that results are deleted as well
 * and that a running canvas must finish first.
 */
export default {
  confirmTitle: 'キャンバスの削除',
  confirm: '「{name}」を削除しますか？実行結果も削除されます。',
  confirmOk: '削除',
  confirmCancel: 'キャンセル',
  removed: '「{name}」を削除しました',
  official: '公式キャンバスは、一覧の下からもう一度追加できます。',
  undo: '元に戻す',
  undone: '元に戻しました',
  alreadyGone: '「{name}」はすでに削除され、元に戻せません',
  failed: '「{name}」を削除できませんでした',
  running: '「{name}」は実行中です。終わってから削除してください',
}
