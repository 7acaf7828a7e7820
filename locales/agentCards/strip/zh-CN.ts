/**
 * Joins a line of text and its countdown with a middle dot.
 */
export default {
  countdown: '{line} · {countdown}',
}
