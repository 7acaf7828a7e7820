/**
 * Labels the drawing toolbar in Traditional Chinese. One deletedAll form serves every count, since
 * the noun has no plural after the measure word 個.
 */
export default {
  title: '繪圖工具',
  groupTooltip: '{label} · 按兩下可連續繪圖',
  derivedAxisUnsupported: '目前圖表類型不支援繪圖',
  collapse: '收合繪圖工具',
  expand: '展開繪圖工具',
  magnet: '磁吸',
  magnetModes: {
    off: '關閉',
    weak: '弱磁吸',
    strong: '強磁吸',
  },
  lockAll: '鎖定全部繪圖',
  deleteAll: '刪除全部繪圖',
  deletedAll: '已刪除 {count} 個繪圖',
  undo: '復原',
  redo: '重做',
}
