/**
 * English texts for asking about the whole watchlist or about one group, whose name replaces
 * `{name}`.
 */
export default {
  question: 'Check my watchlist: what stands out today?',
  questionGroup: 'Check the watchlist group "{name}": what stands out today?',
  entry: 'Check my watchlist',
  hint: 'What moved most, and what stands at a high or low',
  menu: 'What to check?',
  all: 'The whole watchlist',
}
