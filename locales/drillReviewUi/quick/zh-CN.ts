/**
 * Simplified Chinese texts for the quick look; `legend` explains the chart's B and S.
 */
export default {
  notFound: '该题目已不存在',
  stillActive: '请先结束该题目',
  loading: '正在加载题目…',
  loadFailed: '题目加载失败',
  summary: '{count} 笔交易，{wins} 胜 {losses} 负',
  openPlay: '在图表上复盘',
  chartAria: '题目 K 线和交易',
  legend: 'B 为买入，S 为卖出，底色为持仓期间。滚轮或双指可缩放。',
}
