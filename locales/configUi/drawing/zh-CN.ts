/**
 * Labels the drawing toolbar in Simplified Chinese. One deletedAll form serves every count, since
 * the noun has no plural after the measure word 个.
 */
export default {
  title: '绘图工具',
  groupTooltip: '{label} · 双击可连续绘图',
  derivedAxisUnsupported: '当前图表类型不支持绘图',
  collapse: '收起绘图工具',
  expand: '展开绘图工具',
  magnet: '磁吸',
  magnetModes: {
    off: '关闭',
    weak: '弱磁吸',
    strong: '强磁吸',
  },
  lockAll: '锁定全部绘图',
  deleteAll: '删除全部绘图',
  deletedAll: '已删除 {count} 个绘图',
  undo: '撤销',
  redo: '重做',
}
