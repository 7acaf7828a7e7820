/**
 * Japanese chart labels and error formats; withHint puts 。 between message and hint.
 */
export default {
  layer: 'スクリプト',
  anchorVwap: 'VWAPの起点をここに設定',
  errorAtLine: '{line}行目：{message}',
  errorOnBar: '{message}（{bar}本目の足）',
  withHint: '{message}。{hint}',
}
