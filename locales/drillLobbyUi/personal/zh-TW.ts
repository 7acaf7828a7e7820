/**
 * Traditional Chinese texts for blind trading of past simulated bars, guests included.
 */
export default {
  title: '盲測歷史行情',
  rule: '一段過去的模擬行情，隱藏名稱和日期，逐根交易。',
  guestNote: '未登入時使用日線，紀錄只儲存在本機。',
  modeCurrent: '用目前圖表',
  modeCurrentHint: '在目前圖表選一根 K 棒開始交易',
}
