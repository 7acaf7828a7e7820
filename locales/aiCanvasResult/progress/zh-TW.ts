/**
 * Traditional Chinese run progress as {done}/{total}, plus a notice for slow data.
 */
export default {
  running: '正在跑 {done}/{total}',
  slow: '資料讀得有點慢',
}
