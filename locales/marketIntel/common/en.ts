/**
 * Shared market table wording. The period entries take a year, so 2024 in half gives "2024 half".
 */
export default {
  loadFailed: 'This could not be loaded',
  reportPeriod: 'Period',
  date: 'Date',
  name: 'Name',
  volume: 'Volume',
  amount: 'Turnover',
  buy: 'Buy',
  sell: 'Sell',
  ratio: 'Ratio',
  change: 'Change',
  periods: {
    q1: '{year} Q1',
    half: '{year} half',
    q3: '{year} Q3',
    full: '{year} full',
  },
}
