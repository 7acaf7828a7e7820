export default {
  aria: '新しいアラート',
  summary: '{title}のアラート：{condition}',
  confirm: 'アラートを設定',
  undo: 'このアラートを削除',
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
