/**
 * Korean texts for the outcome of recording a day; `same` is a short phrase that can stand at
 * `{changes}` in `line`.
 */
export default {
  line: '{day} 기록 완료: {changes}',
  same: '변경 없음',
  partial: '장부에 반영되지 않음: {names}',
  notInLedger: '장부에 반영되지 않음: {names}. {reason}',
  reasonIncomplete: '수량 또는 단가가 없습니다.',
  reasonSequence: '이후 거래와 맞지 않습니다.',
  reasonDiffers: '기록된 거래와 수량이 다릅니다. 빠진 거래를 추가한 뒤 다시 시도하세요.',
  reasonPending: '가져오기가 중단되었습니다.',
  retry: '다시 시도',
}
