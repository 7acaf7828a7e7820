export default {
  selectionInterval: 'The agent does not cover this timeframe.',
  selectionMarket: 'The agent does not cover this market.',
}
