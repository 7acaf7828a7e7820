/**
 * Traditional Chinese chart menu texts; order is spelled out as layer order.
 */
export default {
  label: '圖表選單',
  copy: '複製',
  paste: '貼上繪圖',
  order: '圖層順序',
  bringToFront: '移到最上層',
  sendToBack: '移到最下層',
  resetView: '重設檢視',
  alertAtPrice: '在此價位設警示',
  panelSettings: '指標設定',
  removePanel: '移除副圖',
}
