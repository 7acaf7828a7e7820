/**
 * Traditional Chinese Dragon-Tiger list wording. loginRequired says what signing in gives, and
 * loginRequiredDetail adds that the earlier session is no longer valid.
 */
export default {
  quality: {
    partial: '部分資料缺漏',
    warming: '資料仍在補齊',
    stale: '顯示的是較早的資料',
  },
  title: '龍虎榜',
  viewTabsAria: '龍虎榜檢視',
  views: {
    daily: '每日榜單',
    'hm-radar': '游資',
    seat: '營業部',
  },
  refresh: '重新整理',
  refreshedAt: '重新整理 · {time} 讀取',
  loginRequired: '登入後查看龍虎榜。',
  loginRequiredDetail: '登入狀態已失效。',
  login: '登入',
  loadFailed: '龍虎榜載入失敗',
  seatDetailLoadFailed: '席位明細載入失敗',
  hmDetailLoadFailed: '游資明細載入失敗',
}
