/**
 * Traditional Chinese caption dating the data; {day} follows the noun.
 */
export default {
  asOf: '資料 {day}',
}
