/**
 * Names trading styles in Korean, with a hint per style key. Count 3 of total 8 gives "8회 중 3회"
 * for patient.
 */
export default {
  aria: '거래 스타일',
  patient: '느긋한 보유',
  quick: '빠른 매매',
  runs_profits: '수익 키우기',
  cuts_losses: '빠른 손절',
  builds_up: '분할 매수',
  full_size: '집중 투자',
  hint: {
    patient: '{total}회 중 {count}회를 오래 보유',
    quick: '{total}회 중 {count}회를 빨리 청산',
    runs_profits: '수익 {total}회 중 {count}회가 위험보다 큼',
    cuts_losses: '손실 {total}회 중 {count}회를 작게 막음',
    builds_up: '{total}회 중 {count}회를 나누어 진입',
    full_size: '{total}회 중 {count}회에 자금 대부분 사용',
  },
}
