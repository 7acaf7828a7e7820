export default {
  staleQuote: '延迟',
  pollingFallbackTooltip: '该价格为定时刷新',
  addedAt: '{date} 加入',
  pinned: '已置顶',
  suspended: '停牌',
  staleAsOf: '价格截至 {time}',
  hiddenInReplay: '回放期间已隐藏',
  hiddenInTraining: '训练期间已隐藏',
  permissionDenied: '当前账号无权查看此行情',
}
