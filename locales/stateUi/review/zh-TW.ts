/**
 * Traditional Chinese review notices; {max} is counted with 檔, not 只.
 */
export default {
  watchListFull: '觀察股最多 {max} 檔，未加入：{names}',
  pendingSync: '部分修改尚未同步，已儲存在本機',
  ledgerCleared: '持股帳本已在另一台裝置上清空，本機的舊紀錄也隨之移除',
}
