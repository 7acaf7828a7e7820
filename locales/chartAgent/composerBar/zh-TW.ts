/**
 * Traditional Chinese texts for mentions and attached context; the two context labels differ by 不.
 */
export default {
  mentionAria: '可提及的內容',
  mentionScript: '腳本',
  mentionAlert: '警示',
  contextLeaveOut: '提問時不附帶：{name}',
  contextPutBack: '提問時附帶：{name}',
}
