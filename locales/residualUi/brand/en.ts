/**
 * Prefixes English poster text; the trailing space separates what follows.
 */
export default {
  posterPrefix: 'Daily review · ',
}
