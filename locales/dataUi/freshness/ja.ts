/**
 * Tells in Japanese how current the chart data is, with short states such as 遅延 beside longer
 * explanations that have to agree with them.
 */
export default {
  notSelected: '銘柄未選択',
  loading: '読み込み中…',
  updating: '更新中…',
  cache: 'キャッシュ',
  localCache: 'この端末に保存された足',
  realtime: 'リアルタイム',
  officialRealtime: 'リアルタイムの相場データ',
  realtimeUpdating: '過去の足を更新しています',
  delayed: '遅延',
  historicalMinute: '分足は市場より遅れる場合があります',
  minuteCache: 'キャッシュ済みの分足',
}
