/**
 * Simplified Chinese run progress as {done}/{total}, plus a notice for slow data.
 */
export default {
  running: '正在跑 {done}/{total}',
  slow: '数据读得有点慢',
}
