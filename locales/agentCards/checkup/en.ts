export default {
  question: 'Check my watchlist: what stands out today?',
  questionGroup: 'Check the watchlist group "{name}": what stands out today?',
}
