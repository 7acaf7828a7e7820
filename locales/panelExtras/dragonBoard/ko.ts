/**
 * Korean Dragon-Tiger list wording. Under quality, partial means gaps, warming means data is still
 * being filled in, and stale means older data is on show.
 */
export default {
  quality: {
    partial: '일부 데이터가 없습니다',
    warming: '데이터를 채우는 중입니다',
    stale: '이전 데이터를 표시합니다',
  },
  title: '용호방',
  viewTabsAria: '용호방 보기',
  views: {
    daily: '일별 목록',
    'hm-radar': '단기 자금',
    seat: '지점',
  },
  refresh: '새로고침',
  refreshedAt: '새로고침 · {time} 수신',
  loginRequired: '로그인하면 용호방을 볼 수 있습니다.',
  loginRequiredDetail: '세션이 만료되었습니다.',
  login: '로그인',
  loadFailed: '용호방을 불러오지 못했습니다',
  seatDetailLoadFailed: '창구 내역을 불러오지 못했습니다',
  hmDetailLoadFailed: '거래 내역을 불러오지 못했습니다',
}
