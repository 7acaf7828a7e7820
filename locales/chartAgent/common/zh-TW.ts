/**
 * Traditional Chinese texts shared across the `chartAgent` group; `undo` is 復原, where Simplified
 * Chinese has 撤销.
 */
export default {
  beijingTime: '北京時間',
  localTime: '當地時間',
  undo: '復原',
  copied: '已複製',
  copyFailedHint: '複製失敗。請選取文字後手動複製。',
  listSeparator: '、',
  missing: '—',
  notProvided: '未提供',
  loadingConversations: '正在載入對話…',
  loadMore: '顯示更多',
  save: '儲存',
  cancel: '取消',
}
