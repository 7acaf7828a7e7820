/**
 * Traditional Chinese text for deleting a canvas; it warns that results go too and that a running
 * canvas must finish first.
 */
export default {
  confirmTitle: '刪除畫布',
  confirm: '刪除《{name}》？結果一起刪。',
  confirmOk: '刪除',
  confirmCancel: '算了',
  removed: '已刪除《{name}》',
  official: '官方畫布刪了以後，可以在畫布頁底部找回。',
  undo: '復原',
  undone: '已復原',
  alreadyGone: '《{name}》已經刪了，無法撤銷',
  failed: '「{name}」沒刪掉',
  running: '《{name}》正在跑，跑完再刪',
}
