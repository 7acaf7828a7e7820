/**
 * Simplified Chinese texts for device-only rounds; older ones beyond `{max}` go.
 */
export default {
  title: '本机记录',
  running: '进行中的题目',
  count: '{n}',
  note: '这些回合只保存在本机，保留最近 {max} 条。',
}
