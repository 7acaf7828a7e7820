/**
 * Japanese unit words; trades is a counter, as in "3件".
 */
export default {
  yuan: '元',
  trades: '件',
}
