/**
 * Japanese chart menu texts; order means stacking order, hence 重なり順, not a trade order.
 */
export default {
  label: 'チャートメニュー',
  copy: 'コピー',
  paste: '描画を貼り付け',
  order: '重なり順',
  bringToFront: '最前面へ',
  sendToBack: '最背面へ',
  resetView: '表示をリセット',
  alertAtPrice: 'この価格でアラート',
  panelSettings: '設定',
  removePanel: 'サブチャートを削除',
}
