export default {
  clicked: '{label}',
  markOnChart: 'チャートに節目を表示',
  source: '回答',
  sourceTitle: 'この価格を示した回答へ移動',
}
