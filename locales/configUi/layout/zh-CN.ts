export default {
  single: '单图',
  canvasSplit: '图表布局',
  canvasSplitCurrent: '图表布局：{label}',
}
