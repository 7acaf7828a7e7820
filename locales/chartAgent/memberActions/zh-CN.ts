/**
 * Simplified Chinese texts for the card that edits the member's drawings. Under patch, a fontSize
 * of 14 reads 字号 14, whereas visible and locked choose between two fixed words and take no value.
 */
export default {
  kind: {
    drawingEdit: '你的绘图',
  },
  drawing: {
    aria: '修改你的绘图',
    summary: '你的 {count} 个绘图',
    apply: '确认修改',
    applyRemove: '删除',
    remove: '删除{type}',
    update: '修改{type}',
    note: '可以用图表的撤销恢复。',
    unchanged: '没有任何改动',
    patch: {
      color: '颜色 {value}',
      lineStyle: '线型 {value}',
      lineWidth: '线宽 {value}',
      fillColor: '填充 {value}',
      fillOpacity: '填充不透明度 {value}',
      extendLeft: {
        on: '向左延长',
        off: '不向左延长',
      },
      extendRight: {
        on: '向右延长',
        off: '不向右延长',
      },
      fontSize: '字号 {value}',
      text: '文字「{value}」',
      price: '价格 {value}',
      visible: {
        on: '显示',
        off: '隐藏',
      },
      locked: {
        on: '锁定',
        off: '解锁',
      },
    },
  },
}
