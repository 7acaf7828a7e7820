/**
 * Korean review notices; {max} is followed directly by its counter 개.
 */
export default {
  watchListFull: '관찰 종목은 {max}개까지입니다. 추가하지 않은 종목: {names}',
  pendingSync: '일부 변경 사항이 아직 동기화되지 않았습니다. 이 기기에는 저장되어 있습니다',
  ledgerCleared: '다른 기기에서 보유 종목 장부를 비워 이 기기의 기록도 삭제했습니다',
}
