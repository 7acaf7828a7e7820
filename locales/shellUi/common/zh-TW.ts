/**
 * Traditional Chinese retry and back labels, under the same two keys as English.
 */
export default {
  retry: '重試',
  back: '返回',
}
