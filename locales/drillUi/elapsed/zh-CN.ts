/**
 * Simplified Chinese durations; `hm` leaves out seconds and `ms` hours.
 */
export default {
  hm: '{h}时{m}分',
  ms: '{m}分{s}秒',
}
