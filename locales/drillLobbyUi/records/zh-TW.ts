export default {
  title: '我的記錄',
  hint: '題目、統計和榮譽',
}
