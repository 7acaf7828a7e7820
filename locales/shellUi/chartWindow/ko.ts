/**
 * Korean texts for the separate chart window; slot keeps index before limit, as in "2 / 4" for
 * window two of four.
 */
export default {
  barAria: '차트 창',
  slot: '{index} / {limit}',
  showWatchlist: '관심종목 표시',
  hideWatchlist: '관심종목 숨기기',
  watchlistAria: '관심종목',
  pin: '항상 위에 표시',
  unpin: '항상 위 해제',
  dock: '합치기',
  dockTooltip: '기본 창으로 돌아가기',
  signInElsewhere: '기본 창에서 로그인하세요',
  openedHint: '차트를 별도 창에서 열었습니다',
  openedHintDetail: '창을 닫으면 그 안의 드로잉이 기본 창에 표시됩니다. 열려 있는 창은 다음 시작 때 복원됩니다.',
}
