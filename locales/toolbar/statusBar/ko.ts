/**
 * Holds the Korean status bar texts; keep the brace names.
 */
export default {
  dataSource: '데이터 소스',
  priceAnnouncement: '{label}: {price}, {change}',
  resetZoom: '차트 보기 초기화',
  zoomAria: '배율 {percent}%. 보기 초기화.',
  signInForLive: '로그인하고 모의 시세 보기',
}
