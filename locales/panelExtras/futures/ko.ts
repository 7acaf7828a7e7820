/**
 * Korean futures table wording; the two empty messages cover separate tables.
 */
export default {
  emptyHolding: '미결제 기록이 없습니다',
  emptyWsr: '창고 재고가 없습니다',
  colBroker: '회원사',
  colLong: '매수',
  colShort: '매도',
  colChange: '증감',
  colWarehouse: '창고',
  colWsrVolume: '재고',
  colUnit: '단위',
}
