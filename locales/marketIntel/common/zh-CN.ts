/**
 * Shared Simplified Chinese table wording; half and full name the reports, 中报 and 年报.
 */
export default {
  loadFailed: '加载失败',
  reportPeriod: '报告期',
  date: '日期',
  name: '名称',
  volume: '成交量',
  amount: '成交额',
  buy: '买入',
  sell: '卖出',
  ratio: '占比',
  change: '变动',
  periods: {
    q1: '{year} 一季',
    half: '{year} 中报',
    q3: '{year} 三季',
    full: '{year} 年报',
  },
}
