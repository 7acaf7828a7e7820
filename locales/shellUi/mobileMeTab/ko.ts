/**
 * Korean guest initial, which keeps the Latin G instead of a Hangul syllable.
 */
export default {
  guestInitial: 'G',
}
