export default {
  unnamed: '無題',
  all: 'すべて',
  cancel: 'キャンセル',
  delete: '削除',
  clearLogs: 'ログを消去',
  strategy: 'ストラテジー',
  indicator: 'インジケーター',
  unnamedScript: '無題のスクリプト',
  unsavedScript: '未保存のスクリプト',
  longOnly: 'ロングのみ',
  shortOnly: 'ショートのみ',
  longShort: 'ロングとショート',
}
