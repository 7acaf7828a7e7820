/**
 * Korean chart history labels; {name} takes no particle, so any indicator name fits.
 */
export default {
  historyAddIndicator: '{name} 추가',
  historyAdjustIndicator: '{name} 변경',
  historyRemoveIndicator: '{name} 삭제',
  historyHideAllIndicators: '모든 지표 숨기기',
  historyShowAllIndicators: '모든 지표 표시',
  pinLimit: '주기는 최대 {limit}개까지 고정할 수 있습니다. 먼저 하나를 해제하세요.',
}
