export default {
  titleAria: 'スクリプトエディター',
  tabLogs: 'ログ',
  lineCount: '{count}行',
  save: '保存',
  format: '整形',
  export: 'エクスポート',
  divider: 'エディターの幅',
  tabOptimizer: '最適化',
}
