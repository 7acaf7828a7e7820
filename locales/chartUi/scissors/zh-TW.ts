/**
 * Traditional Chinese texts for choosing a replay start by bar or date.
 */
export default {
  clickToReplay: '點選 K 棒選擇回放起點',
  orDate: '或選擇日期',
  dateAria: '回放日期',
  dateGo: '前往',
  cancelEsc: '取消（Esc）',
}
