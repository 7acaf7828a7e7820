/**
 * Simplified Chinese canvas editor text; canvas names take 《》 and block names take 「」.
 */
export default {
  unsaved: '画布《{name}》',
  name: '画布名称',
  params: '这一块的设置',
  undo: '撤销',
  undoFull: '画布已满，放不回「{name}」',
  saved: '已保存',
  dirty: '未保存',
  saving: '保存中…',
  saveFailed: '保存失败',
  result: '看结果',
  blockRemoved: '已移除「{name}」',
}
