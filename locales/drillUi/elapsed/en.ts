/**
 * English durations: `hm` is hours and minutes, `ms` minutes and seconds.
 */
export default {
  hm: '{h}h {m}m',
  ms: '{m}m {s}s',
}
