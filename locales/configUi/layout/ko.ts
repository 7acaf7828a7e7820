export default {
  single: '단일',
  canvasSplit: '차트 레이아웃',
  canvasSplitCurrent: '차트 레이아웃: {label}',
}
