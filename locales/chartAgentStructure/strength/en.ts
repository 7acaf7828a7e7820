/**
 * English heading for strength, plus the sentence for too few bars.
 */
export default {
  label: 'Strength',
  unavailable: 'Too few bars to tell the strength',
}
