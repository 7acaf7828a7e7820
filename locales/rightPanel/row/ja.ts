export default {
  staleQuote: '遅延',
  pollingFallbackTooltip: 'この価格は定期的に更新されます',
  addedAt: '{date}に追加',
  pinned: '固定済み',
  suspended: '売買停止',
  staleAsOf: '{time}時点の価格',
  hiddenInReplay: 'リプレイ中は非表示',
  hiddenInTraining: 'トレーニング中は非表示',
  permissionDenied: 'このアカウントでは価格を表示できません',
}
