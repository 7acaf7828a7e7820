export default {
  titleAria: '腳本編輯器',
  tabLogs: '紀錄',
  lineCount: '共 {count} 行',
  save: '儲存',
  format: '格式化',
  export: '匯出',
  divider: '編輯器寬度',
  tabOptimizer: '參數最佳化',
}
