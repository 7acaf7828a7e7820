/**
 * Simplified Chinese guest initial, one character, so it takes no more room than a letter.
 */
export default {
  guestInitial: '客',
}
