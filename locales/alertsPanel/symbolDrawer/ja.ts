/**
 * Japanese texts for alerts per instrument; one wording serves both singular and plural counts.
 */
export default {
  count: '{count}銘柄',
  noAlerts: 'アラートはありません',
  stat: '{count}件',
  enabled: '有効{count}件',
  backtest: 'ストラテジー{count}件',
  triggered: '発動{count}件',
  deleteAll: 'すべて削除',
  deleteAllConfirm: 'この銘柄のアラートをすべて削除しますか？',
  suspended: '売買停止',
  expired: '満期',
}
