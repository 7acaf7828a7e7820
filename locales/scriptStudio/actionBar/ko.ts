export default {
  label: '스크립트 작업',
  edit: '코드 편집',
  library: '스크립트 목록',
  unsaved: '저장 안 됨',
  runStrategy: '백테스트',
  runIndicator: '실행',
  stop: '중지',
  close: '스튜디오 닫기',
  addToChart: '차트에 추가',
  addToChartHasErrors: '차트에 추가하기 전에 스크립트 오류를 수정하세요',
  addToChartAlready: '이미 차트에 있는 지표입니다',
  addToChartFailed: '지표를 차트에 추가하지 못했습니다',
}
