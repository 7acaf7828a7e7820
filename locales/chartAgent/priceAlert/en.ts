/**
 * English texts for setting a price alert and deleting it again after a warning. The channel and
 * frequency keys are option codes, so every_time keeps its underscore.
 */
export default {
  aria: 'New alert',
  summary: 'Alert on {title}: {condition}',
  confirm: 'Set alert',
  undo: 'Delete this alert again',
  undoWarning: 'The alert will be deleted and no longer tells you.',
  confirmUndo: 'Delete alert',
  keep: 'Keep',
  channels: 'told by {channels}',
  channel: {
    page: 'this app',
    email: 'email',
    wechat: 'WeChat',
    webhook: 'webhook',
  },
  frequency: {
    once: 'Once',
    every_time: 'Every time',
  },
}
