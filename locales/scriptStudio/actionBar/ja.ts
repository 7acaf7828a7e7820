export default {
  label: 'スクリプトの操作',
  edit: 'コードを編集',
  library: 'スクリプト一覧',
  unsaved: '未保存',
  runStrategy: 'バックテスト',
  runIndicator: '実行',
  stop: '停止',
  close: 'スタジオを閉じる',
  addToChart: 'チャートに追加',
  addToChartHasErrors: 'チャートに追加する前にエラーを修正してください',
  addToChartAlready: 'このインジケーターは追加済みです',
  addToChartFailed: 'インジケーターをチャートに追加できませんでした',
}
