export default {
  beijingTime: '베이징 시간',
  localTime: '현지 시간',
  undo: '실행 취소',
}
