/**
 * Japanese status notes separating scarce bars from data not obtained.
 */
export default {
  limited: '本数が少ない',
  unread: '未取得',
}
