/**
 * Japanese run progress, with {done} before {total}, and a slow-loading notice.
 */
export default {
  running: '実行中 {done}/{total}',
  slow: 'データの読み込みに時間がかかっています',
}
