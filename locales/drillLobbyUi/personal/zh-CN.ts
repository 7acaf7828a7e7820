/**
 * Introduces solo practice in Simplified Chinese, including the daily-bar limit when signed out.
 */
export default {
  title: '盲测历史行情',
  rule: '一段过去的模拟行情，隐藏名称和日期，逐根交易。',
  guestNote: '未登录时使用日线，记录只保存在本机。',
  modeCurrent: '用当前图表',
  modeCurrentHint: '在当前图表选一根 K 线开始交易',
}
