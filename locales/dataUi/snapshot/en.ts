/**
 * Supplies the English text asking for a pause after failure.
 */
export default {
  cooldown: 'The last request failed. Try again shortly.',
}
