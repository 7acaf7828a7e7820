/**
 * Simplified Chinese market checklist questions; breakout covers both rising above and falling
 * below a level.
 */
export default {
  breakout: '指数是否放量突破或跌破关键位？',
  breadth: '涨跌家数是否支持指数方向？',
  sectorFollow: '强势板块是否有持续性？',
  riskSignal: '是否出现风险信号？',
}
