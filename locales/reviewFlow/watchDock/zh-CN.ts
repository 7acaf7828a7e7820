export default {
  title: '观察股',
  count: '观察 {count} 只',
  more: '还有 {count} 只',
  viewOnChart: '在图表中查看{name}',
  goConverge: '去观察股',
  removeShort: '移除',
  removeAll: '全部移除',
  removeAllTitle: '移除全部 {count} 只观察股？',
  removeAllMessage: '它们会从这次复盘的观察列表和作战单中移除。',
}
