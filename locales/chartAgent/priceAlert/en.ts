export default {
  aria: 'New alert',
  summary: 'Alert on {title}: {condition}',
  confirm: 'Set alert',
  undo: 'Delete this alert again',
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
