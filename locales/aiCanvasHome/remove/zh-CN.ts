/**
 * Simplified Chinese text for deleting a canvas; it warns that results go too and that a running
 * canvas must finish first.
 */
export default {
  confirmTitle: '删除画布',
  confirm: '删除《{name}》？结果一起删。',
  confirmOk: '删除',
  confirmCancel: '算了',
  removed: '已删除《{name}》',
  official: '官方画布删了以后，可以在画布页底部找回。',
  undo: '撤销',
  undone: '已撤销',
  alreadyGone: '《{name}》已经删了，撤销不了',
  failed: '「{name}」没删掉',
  running: '《{name}》正在跑，跑完再删',
}
