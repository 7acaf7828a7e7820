/**
 * Japanese durations; `ms` means minutes and seconds, not milliseconds.
 */
export default {
  hm: '{h}時間{m}分',
  ms: '{m}分{s}秒',
}
