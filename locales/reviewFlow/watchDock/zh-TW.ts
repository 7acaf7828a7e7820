export default {
  title: '觀察股',
  count: '觀察 {count} 檔',
  more: '還有 {count} 檔',
  viewOnChart: '在圖表中查看{name}',
  goConverge: '去觀察股',
  removeShort: '移除',
  removeAll: '全部移除',
  removeAllTitle: '移除全部 {count} 檔觀察股？',
  removeAllMessage: '它們會從這次複盤的觀察清單和作戰單中移除。',
}
