/**
 * Traditional Chinese canvas editor text; canvas names take 《》 and block names take 「」.
 */
export default {
  unsaved: '畫布《{name}》',
  name: '畫布名稱',
  params: '這一塊的設定',
  undo: '復原',
  undoFull: '畫布已滿，放不回「{name}」',
  saved: '已儲存',
  dirty: '未儲存',
  saving: '儲存中…',
  saveFailed: '儲存失敗',
  result: '看結果',
  blockRemoved: '已移除「{name}」',
}
