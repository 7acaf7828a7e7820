/**
 * Korean caption dating the data; {day} comes before the noun.
 */
export default {
  asOf: '{day} 데이터',
}
