/**
 * Korean texts for the rows to be recorded; `conflict` lists differing `{values}`.
 */
export default {
  codeHint: '600519.SH',
  title: '{day}에 기록할 종목',
  unverified: '비슷한 이름으로 인식함',
  conflict: '이미지마다 다름: {values}',
  quantityOf: '{name} 수량',
  costOf: '{name} 단가',
}
