/**
 * Simplified Chinese notice that a source is unavailable; {source} joins without a space.
 */
export default {
  unavailable: '{source}暂不可用',
}
