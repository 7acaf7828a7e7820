/**
 * Holds the Korean texts of the chart toolbar. Each `strategyItems` label has a partner ending in
 * `Desc` that explains it, and `{name}` is the instrument's slot.
 */
export default {
  aria: '차트 도구 모음',
  chooseInstrument: '종목 선택',
  instrumentAria: '{name}, 종목 변경',
  switchInstrument: '종목 변경',
  trainingBlocksMultiChart: '트레이닝은 단일 차트에서 진행됩니다. 종료한 뒤 분할하세요.',
  strategyLabel: '전략',
  strategyTooltip: '스크립트와 백테스트',
  openStrategy: '전략 메뉴 열기',
  strategyMenu: '전략',
  indicatorPanel: '지표',
  indicatorTooltip: '지표 추가 및 제거',
  strategyItems: {
    backtest: '스크립트 스튜디오',
    backtestDesc: '스크립트를 작성하고 백테스트 결과 확인',
    downloadKb: 'Pine 함수 레퍼런스',
    downloadKbDesc: '엔진이 지원하는 모든 함수 다운로드',
  },
}
