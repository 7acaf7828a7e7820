/**
 * Korean texts for choosing timeframes and reporting how far they agree. count puts {direction}
 * before the number, and join is a comma with its trailing space. The limit of five is fixed text
 * in pickCaption.
 */
export default {
  basis: '{interval} 기준',
  asOfBar: '{date} {time}',
  primary: '주 시간대',
  forming: '진행 중',
  rowAsOf: '{time}까지',
  join: ', ',
  resonance: {
    single: '{interval} 하나만 확인',
    all: '{intervals} 일치: {shared}',
    split: '{longer}: {longerDirection}, {shorter}: {shorterDirection}',
    mixed: '시간대별 방향이 다릅니다: {counts}',
    count: '{direction} {count}개',
  },
  menu: {
    pick: '주기를 골라 분석',
    pickCaption: '한 번에 최대 5개',
  },
  picker: {
    title: '분석할 주기',
    aria: '주기',
    unavailable: '이 종목에 없음: {interval}',
    atLeastOne: '하나 이상 남겨야 합니다',
    status: '{count}개 선택, 가격대 기준: {primary}',
    primaryTitle: '가격대 기준',
    start: '분석 시작',
  },
  entry: { pickAria: '시간대 선택 (현재 {summary})' },
}
