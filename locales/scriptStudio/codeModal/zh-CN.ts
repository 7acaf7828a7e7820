export default {
  titleAria: '脚本编辑器',
  tabLogs: '日志',
  lineCount: '共 {count} 行',
  save: '保存',
  format: '格式化',
  export: '导出',
  divider: '编辑器宽度',
  tabOptimizer: '参数优化',
}
