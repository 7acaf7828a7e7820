/**
 * Korean texts for clearing the ledger; `recordedDays` opens with a comma and a space, as it
 * continues the list at `{recorded}`.
 */
export default {
  open: '기록 모두 삭제',
  title: '기록을 모두 삭제할까요?',
  message:
    '보유 종목 {holdings}개(청산 {closed}개), 거래 {trades}건, 입출금 {capital}건{recorded}이 삭제됩니다. 모든 기기에서 삭제되며 되돌릴 수 없습니다.',
  recordedDays: ', 보유 기록 {days}일분',
  confirm: '모두 삭제',
  done: '기록을 모두 삭제했습니다',
  failed: '삭제하지 못했습니다. 기록은 그대로 있습니다. 잠시 후 다시 시도하세요.',
}
