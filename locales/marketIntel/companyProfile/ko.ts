/**
 * Korean company profile wording; 후선강퉁 labels the field whose values are the three suffixed
 * entries.
 */
export default {
  notApplicable: '이 종목에는 기업 정보가 없습니다',
  loading: '기업 정보를 불러오는 중',
  loadFailed: '기업 정보를 불러오지 못했습니다',
  empty: '기업 정보가 없습니다',
  fullname: '정식 이름',
  area: '지역',
  board: '시장 구분',
  listDate: '상장일',
  connect: '후선강퉁',
  connectH: '상하이',
  connectS: '선전',
  connectN: '해당 없음',
}
