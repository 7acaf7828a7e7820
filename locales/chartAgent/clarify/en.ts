/**
 * English texts for settling an unclear instrument; `notFound` introduces near matches,
 * `notFoundEmpty` has none.
 */
export default {
  aria: 'Choose an instrument',
  ambiguous: '"{query}" could be:',
  notFound: '"{query}" was not found. Close to it:',
  notFoundEmpty: '"{query}" was not found.',
  pickTitle: 'Ask about this one',
  question: 'How does {name} ({symbol}) stand?',
}
