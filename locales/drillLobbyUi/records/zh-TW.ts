/**
 * Traditional Chinese title and hint for somebody's own training records.
 */
export default {
  title: '我的紀錄',
  hint: '題目、統計和榮譽',
}
