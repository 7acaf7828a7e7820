/**
 * Korean window text for the canvas app; tab titles come with and without {name}.
 */
export default {
  tabList: '전체 캔버스',
  tabCanvas: '캔버스',
  tabCanvasNamed: '캔버스 · {name}',
  tabResult: '실행 결과',
  tabResultNamed: '실행 결과 · {name}',
  navAria: '복기 캔버스',
  maximize: '창에 꽉 채우기',
  restore: '떠 있는 창으로 되돌리기',
  loadFailed: '불러오지 못했습니다',
  retry: '다시 시도',
}
