/**
 * Words the chart layout menu and chart pop-out in Korean. {limit} sits directly before the
 * counter 개, so it has to be filled with a number.
 */
export default {
  single: '단일',
  canvasSplit: '차트 레이아웃',
  canvasSplitCurrent: '차트 레이아웃: {label}',
  popoutTooltip: '새 창 분리',
  popoutTooltipDetail: '현재 차트를 별도 창에서 열기',
  popoutInReplay: '리플레이·트레이닝 중에는 사용할 수 없습니다',
  popoutLimit: '차트 창은 {limit}개까지 열 수 있습니다. 먼저 하나를 닫으세요.',
  popoutFailed: '차트 창을 열지 못했습니다. 다시 시도하세요.',
}
