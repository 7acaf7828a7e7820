/**
 * Simplified Chinese review notices; {max} is counted with 只, for stocks.
 */
export default {
  watchListFull: '观察股最多 {max} 只，未加入：{names}',
  pendingSync: '部分修改尚未同步，已保存在本机',
  ledgerCleared: '持仓账本已在另一台设备上清空，本机的旧记录随之移除',
}
