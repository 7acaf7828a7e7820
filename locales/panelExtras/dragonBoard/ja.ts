/**
 * Japanese Dragon-Tiger list wording. The seat view is titled 営業部, while its failure message
 * speaks of 取引参加者; {time} in refreshedAt is when the data was read.
 */
export default {
  quality: {
    partial: '一部のデータがありません',
    warming: 'データを補充しています',
    stale: '古いデータを表示しています',
  },
  title: '龍虎榜',
  viewTabsAria: '龍虎榜の表示',
  views: {
    daily: '日別リスト',
    'hm-radar': '投機資金',
    seat: '営業部',
  },
  refresh: '更新',
  refreshedAt: '更新 · {time} 取得',
  loginRequired: 'ログインすると龍虎榜を表示できます。',
  loginRequiredDetail: 'セッションが終了しました。',
  login: 'ログイン',
  loadFailed: '龍虎榜を読み込めませんでした',
  seatDetailLoadFailed: '取引参加者の明細を読み込めませんでした',
  hmDetailLoadFailed: '売買の明細を読み込めませんでした',
}
