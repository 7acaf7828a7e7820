/**
 * Korean texts for holdings on a past day, rebuilt from the current trade records; quantityCost
 * with 100 and 52 reads "100주, 단가 52".
 */
export default {
  title: '{date} 보유 종목',
  help: '현재 거래 기록으로 재구성한 내용입니다.',
  noRecords: '이날의 보유 기록이 없습니다',
  unknownBasis: '이날은 알 수 없음',
  quantityCost: '{quantity}주, 단가 {cost}',
  soldOut: '매도 완료',
  beforeBasis: '이 종목의 기록은 이날 이후에 시작됩니다.',
  conflict: '이날까지의 기록에 맞지 않는 항목이 있습니다. 거래를 확인하세요.',
  atTheTime: '보유 {quantity}, 단가 {cost} · 실현 손익 {realized} · 배당 {dividends}',
  afterSale: '실현 손익 {realized} · 배당 {dividends}',
}
