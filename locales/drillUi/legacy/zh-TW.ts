/**
 * Traditional Chinese texts for device-only rounds; older ones beyond `{max}` go.
 */
export default {
  title: '本機紀錄',
  running: '進行中的題目',
  count: '{n}',
  note: '這些回合只儲存在本機，保留最近 {max} 筆。',
}
