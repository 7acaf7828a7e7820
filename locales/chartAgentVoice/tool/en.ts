/**
 * English name for starting a question by voice, phrased as a noun.
 */
export default {
  start: 'Spoken question',
}
