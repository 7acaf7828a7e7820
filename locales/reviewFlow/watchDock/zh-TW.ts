export default {
  title: '觀察股',
  count: '觀察 {count} 檔',
  more: '還有 {count} 檔',
  viewOnChart: '在圖表中查看{name}',
  goConverge: '去觀察股',
  removeShort: '移除',
}
