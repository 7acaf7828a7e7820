/**
 * Korean CSV source and date lines; `replay` says instruments cannot be changed meanwhile.
 */
export default {
  csv: {
    source: '출처: {sources}',
    asOf: '{asOf} 기준',
  },
  instrument: {
    replay: '리플레이 중에는 종목을 바꿀 수 없습니다',
    noChart: '열린 차트가 없습니다',
  },
}
