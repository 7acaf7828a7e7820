export default {
  staleQuote: '延遲',
  pollingFallbackTooltip: '此價格為定時更新',
  addedAt: '{date} 加入',
  pinned: '已置頂',
  suspended: '暫停交易',
  staleAsOf: '價格截至 {time}',
  hiddenInReplay: '回放期間已隱藏',
  hiddenInTraining: '訓練期間已隱藏',
  permissionDenied: '目前帳號無權查看此行情',
}
