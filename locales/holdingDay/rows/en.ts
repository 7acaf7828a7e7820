/**
 * English texts for the rows to be recorded; `codeHint` shows a code with its exchange suffix.
 */
export default {
  codeHint: '600519.SH',
  title: 'To be recorded for {day}',
  unverified: 'Recognized by a similar name',
  conflict: 'The screenshots differ: {values}',
  quantityOf: 'Quantity of {name}',
  costOf: 'Cost of {name}',
}
