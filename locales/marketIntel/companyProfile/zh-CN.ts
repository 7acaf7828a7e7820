/**
 * Simplified Chinese company profile wording; connectH and connectS name the trading link, not the
 * city.
 */
export default {
  notApplicable: '此标的没有公司资料',
  loading: '正在加载公司资料',
  loadFailed: '公司资料加载失败',
  empty: '暂无公司资料',
  fullname: '全称',
  area: '地区',
  board: '板块',
  listDate: '上市日期',
  connect: '沪深港通',
  connectH: '沪股通',
  connectS: '深股通',
  connectN: '未纳入',
}
