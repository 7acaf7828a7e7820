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
}
