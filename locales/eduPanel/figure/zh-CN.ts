/**
 * Simplified Chinese figure labels that set a usual length against a longer one.
 */
export default {
  usual: '平时的长度',
  twice: '超过两倍',
}
