/**
 * Simplified Chinese chart menu texts; order is spelled out as layer order.
 */
export default {
  label: '图表菜单',
  copy: '复制',
  paste: '粘贴绘图',
  order: '图层顺序',
  bringToFront: '置于顶层',
  sendToBack: '置于底层',
  resetView: '重置视图',
  alertAtPrice: '在此价位设预警',
  panelSettings: '指标设置',
  removePanel: '移除副图',
}
