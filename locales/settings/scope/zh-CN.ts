/**
 * Simplified Chinese reach tags; the account tag says the setting follows the account.
 */
export default {
  device: '本机',
  account: '跟随账号',
  allCharts: '所有图表',
  desktopOnly: '仅桌面端',
}
