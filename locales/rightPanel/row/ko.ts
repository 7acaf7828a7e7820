export default {
  staleQuote: '지연',
  pollingFallbackTooltip: '이 가격은 주기적으로 갱신됩니다',
  addedAt: '{date} 추가',
  pinned: '고정됨',
  suspended: '거래정지',
  staleAsOf: '{time} 기준 가격',
  hiddenInReplay: '리플레이 중에는 숨김',
  hiddenInTraining: '트레이닝 중에는 숨김',
  permissionDenied: '이 계정으로는 시세를 볼 수 없습니다',
}
