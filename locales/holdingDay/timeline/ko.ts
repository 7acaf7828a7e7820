/**
 * Korean texts for recorded days; `changes` tells full sales from partial ones.
 */
export default {
  empty: '아직 기록이 없습니다',
  count: '보유 {n}종목',
  changes: '신규 {added} · 전량 매도 {cleared} · 추가 매수 {increased} · 일부 매도 {reduced}',
  more: '이전 기록',
  failed: '기록한 날을 불러오지 못했습니다',
}
