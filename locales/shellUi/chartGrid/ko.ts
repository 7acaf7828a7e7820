/**
 * Korean chart grid texts; index 2 gives "차트 2", with a space.
 */
export default {
  multiLayoutAria: '차트 목록',
  cellLabel: '차트 {index}',
  emptyTitle: '선택한 종목이 없습니다',
  chooseInstrument: '종목 선택',
  instrumentAria: '{name}, 종목 변경',
}
