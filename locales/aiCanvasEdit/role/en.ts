/**
 * English labels and hints for four block roles; filter keeps stocks by condition, while sort
 * orders them and keeps the top.
 */
export default {
  scope: {
    label: 'Stocks',
    hint: 'Which stocks enter',
  },
  filter: {
    label: 'Filter',
    hint: 'Keeps the stocks that meet your conditions',
  },
  sort: {
    label: 'Rank',
    hint: 'Puts the stocks in order and keeps the first ones',
  },
  prompt: {
    label: 'Question',
    hint: 'Says in your words what you want to know',
  },
}
