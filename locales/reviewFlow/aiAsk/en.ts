/**
 * English notices on which stocks a question to the Agent covers; nameSeparator includes its
 * trailing space.
 */
export default {
  historical: 'Past review',
  nameSeparator: ', ',
  noneResolved: 'The Agent does not know these stocks',
  truncated: 'The question covers the first {count} stocks',
  skipped: 'Left out of the question: {names}',
}
