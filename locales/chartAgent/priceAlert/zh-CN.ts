/**
 * Simplified Chinese texts for setting and deleting a price alert; channel and frequency are keyed
 * by option code.
 */
export default {
  aria: '新预警',
  summary: '{title} 预警：{condition}',
  confirm: '设置预警',
  undo: '删除这条预警',
  undoWarning: '预警将被删除，不再通知你。',
  confirmUndo: '删除预警',
  keep: '保留',
  channels: '通知方式：{channels}',
  channel: {
    page: '应用内',
    email: '邮件',
    wechat: '微信',
    webhook: 'Webhook',
  },
  frequency: {
    once: '仅一次',
    every_time: '每次',
  },
}
