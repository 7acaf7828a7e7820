/**
 * Simplified Chinese text for the script card's badges, buttons and outcomes. "Not shown on the
 * chart" is worded as an observation, not as a failed run.
 */
export default {
  kind: {
    strategy: '策略',
    indicator: '指标',
  },
  badge: {
    compiled: '已检查',
    synthetic: '用模拟 K 线检查',
    checkFailed: '有错误',
    unvalidated: '未检查',
  },
  lines: '{count} 行',
  copyCode: '复制代码',
  copied: '已复制',
  openEditor: '在工作室中打开',
  fix: '修复',
  savedLocal: '已保存到你的脚本',
  keptOriginalSave: '已保留编辑器中的内容，未保存',
  keptOriginalImport: '已保留编辑器中的内容',
  outcomeTarget: '{symbol}：{status}',
  applied: '已显示在图表上',
  notConfirmed: '图表没有显示它',
}
