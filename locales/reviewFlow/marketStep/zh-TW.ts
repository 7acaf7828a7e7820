export default {
  dataThrough: '{date} 資料',
}
