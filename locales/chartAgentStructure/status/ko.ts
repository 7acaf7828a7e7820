/**
 * Korean status notes separating scarce bars from a timeframe not read.
 */
export default {
  limited: '봉 적음',
  unread: '읽지 못함',
}
