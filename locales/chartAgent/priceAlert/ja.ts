/**
 * Japanese texts for setting a price alert and deleting it after a warning; channel and frequency
 * are keyed by option code.
 */
export default {
  aria: '新しいアラート',
  summary: '{title}のアラート：{condition}',
  confirm: 'アラートを設定',
  undo: 'このアラートを削除',
  undoWarning: 'アラートは削除され、通知されなくなります。',
  confirmUndo: '削除',
  keep: '残す',
  channels: '通知先：{channels}',
  channel: {
    page: 'アプリ',
    email: 'メール',
    wechat: 'WeChat',
    webhook: 'Webhook',
  },
  frequency: {
    once: '1回のみ',
    every_time: '毎回',
  },
}
