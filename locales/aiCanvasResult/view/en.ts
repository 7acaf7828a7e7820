/**
 * English caption dating the data; {day} is filled in at the end.
 */
export default {
  asOf: 'Data of {day}',
}
