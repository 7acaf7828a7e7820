/**
 * Simplified Chinese texts for choosing a replay start by bar or date.
 */
export default {
  clickToReplay: '点击 K 线选择回放起点',
  orDate: '或选择日期',
  dateAria: '回放日期',
  dateGo: '前往',
  cancelEsc: '取消（Esc）',
}
