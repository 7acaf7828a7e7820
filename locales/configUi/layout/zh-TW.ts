export default {
  single: '單圖',
  canvasSplit: '圖表版面',
  canvasSplitCurrent: '圖表版面：{label}',
}
