/**
 * Japanese text for the script card, from check badges to save and chart outcomes. A check on
 * simulated data keeps its own badge, and outcomeTarget joins symbol and status with a full-width
 * colon.
 */
export default {
  kind: {
    strategy: 'ストラテジー',
    indicator: 'インジケーター',
  },
  badge: {
    compiled: '確認済み',
    synthetic: '模擬データで確認',
    checkFailed: 'エラーあり',
    unvalidated: '未確認',
  },
  lines: '{count}行',
  copyCode: 'コードをコピー',
  copied: 'コピーしました',
  openEditor: 'スタジオで開く',
  fix: '修正する',
  savedLocal: 'スクリプトに保存しました',
  keptOriginalSave: 'エディターの内容を残し、保存しませんでした',
  keptOriginalImport: 'エディターの内容を残しました',
  outcomeTarget: '{symbol}：{status}',
  applied: 'チャートに表示しました',
  notConfirmed: 'チャートに表示されていません',
}
