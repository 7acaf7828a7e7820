export default {
  title: '行情資料',
  emptyTitle: '選擇一個標的',
}
