/**
 * English heading for a section on timeframes, in the plural.
 */
export default {
  title: 'Timeframes',
}
