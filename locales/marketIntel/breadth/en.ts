/**
 * Market breadth wording; trackAria supplies the % signs, so pass bare numbers.
 */
export default {
  rise: 'Up {count}',
  flat: 'Flat {count}',
  fall: 'Down {count}',
  trackAria: '{up}% up, {down}% down',
  rowsAria: 'Instruments by the size of their move',
}
