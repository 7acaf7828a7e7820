/**
 * Traditional Chinese reach tags; the account tag says the setting follows the account.
 */
export default {
  device: '本機',
  account: '跟隨帳號',
  allCharts: '所有圖表',
  desktopOnly: '僅桌面版',
}
