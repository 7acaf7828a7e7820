/**
 * Traditional Chinese notice that a source is unavailable; {source} joins without a space.
 */
export default {
  unavailable: '{source}暫不可用',
}
