export default {
  historical: 'Past review',
  nameSeparator: ', ',
  noneResolved: 'The agent does not know these stocks',
  truncated: 'The question covers the first {count} stocks',
  skipped: 'Left out of the question: {names}',
}
