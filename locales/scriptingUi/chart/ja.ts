export default {
  layer: 'スクリプト',
  anchorVwap: 'VWAPの起点をここに設定',
  errorAtLine: '{line}行目：{message}',
  withHint: '{message}。{hint}',
}
