/**
 * Traditional Chinese failure messages for project operations; undoFailed concerns restoring a
 * project.
 */
export default {
  listFailed: '專案載入失敗',
  createFailed: '專案未能建立',
  renameFailed: '專案未能重新命名',
  deleteFailed: '專案未能刪除',
  undoFailed: '專案未能復原',
}
