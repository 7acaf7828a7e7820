/**
 * Names the five review steps in English, each with a short label and a title that says what the
 * step looks at.
 */
export default {
  market: {
    label: 'Market',
    title: 'The market',
  },
  sector: {
    label: 'Sectors',
    title: 'Money in the sectors',
  },
  dragon: {
    label: 'Dragon-Tiger',
    title: 'Who traded most',
  },
  news: {
    label: 'News',
    title: 'What happened',
  },
  stock: {
    label: 'Stocks',
    title: 'The few that remain',
  },
}
