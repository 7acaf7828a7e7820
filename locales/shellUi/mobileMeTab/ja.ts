/**
 * Japanese guest initial, one katakana character, the first of the word for guest.
 */
export default {
  guestInitial: 'ゲ',
}
