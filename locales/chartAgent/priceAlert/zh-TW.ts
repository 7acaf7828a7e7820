/**
 * Traditional Chinese texts for setting and deleting a price alert; channel and frequency are
 * keyed by option code.
 */
export default {
  aria: '新警示',
  summary: '{title} 警示：{condition}',
  confirm: '設定警示',
  undo: '刪除這則警示',
  undoWarning: '警示將被刪除，不再通知你。',
  confirmUndo: '刪除警示',
  keep: '保留',
  channels: '通知方式：{channels}',
  channel: {
    page: '應用程式內',
    email: '電子郵件',
    wechat: '微信',
    webhook: 'Webhook',
  },
  frequency: {
    once: '僅一次',
    every_time: '每次',
  },
}
