/**
 * Prefixes Korean poster text; the trailing space separates what follows.
 */
export default {
  posterPrefix: '일일 복기 · ',
}
