/**
 * Japanese caption dating the data; {day} leads and の joins it.
 */
export default {
  asOf: '{day}のデータ',
}
