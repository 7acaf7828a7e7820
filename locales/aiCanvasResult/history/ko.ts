/**
 * Korean run history text; 종가 ties {day} to that day's close.
 */
export default {
  label: '이전 실행',
  option: '{day} 종가 · {time}',
  latest: '최신',
  older: '{day}의 결과입니다',
  toLatest: '최신 결과 보기',
  this: '보고 있는 실행',
}
