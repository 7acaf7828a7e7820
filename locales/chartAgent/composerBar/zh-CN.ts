/**
 * Simplified Chinese texts for mentions and attached context; the two context labels differ by 不.
 */
export default {
  mentionAria: '可提及的内容',
  mentionScript: '脚本',
  mentionAlert: '预警',
  contextLeaveOut: '提问时不附带：{name}',
  contextPutBack: '提问时附带：{name}',
}
