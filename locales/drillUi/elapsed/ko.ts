/**
 * Korean durations; `{h}` 1 and `{m}` 5 give 1시간 5분.
 */
export default {
  hm: '{h}시간 {m}분',
  ms: '{m}분 {s}초',
}
