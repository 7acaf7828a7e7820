export default {
  staleQuote: 'Delayed',
  pollingFallbackTooltip: 'This price is updated at intervals',
  addedAt: 'Added {date}',
  pinned: 'Pinned',
  suspended: 'Suspended',
  staleAsOf: 'Price as of {time}',
  hiddenInReplay: 'Hidden during the replay',
  hiddenInTraining: 'Hidden during training',
  permissionDenied: 'Your account has no access to this price',
}
