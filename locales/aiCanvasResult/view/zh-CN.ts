/**
 * Simplified Chinese caption dating the data; {day} follows the noun.
 */
export default {
  asOf: '数据 {day}',
}
