/**
 * Simplified Chinese failure messages for project operations; undoFailed concerns restoring a
 * project.
 */
export default {
  listFailed: '项目加载失败',
  createFailed: '项目未能创建',
  renameFailed: '项目未能重命名',
  deleteFailed: '项目未能删除',
  undoFailed: '项目未能恢复',
}
