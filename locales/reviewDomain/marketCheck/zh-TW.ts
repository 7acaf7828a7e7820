/**
 * Traditional Chinese market checklist questions; breakout covers both rising above and falling
 * below a level.
 */
export default {
  breakout: '指數是否放量突破或跌破關鍵位？',
  breadth: '漲跌家數是否支持指數方向？',
  sectorFollow: '強勢板塊是否有持續性？',
  riskSignal: '是否出現風險訊號？',
}
