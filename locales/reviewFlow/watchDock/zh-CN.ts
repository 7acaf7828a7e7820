export default {
  title: '观察股',
  count: '观察 {count} 只',
  more: '还有 {count} 只',
  viewOnChart: '在图表中查看{name}',
  goConverge: '去观察股',
  removeShort: '移除',
}
