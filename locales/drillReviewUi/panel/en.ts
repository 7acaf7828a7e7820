/**
 * English labels for the account at one bar: position, waiting orders, cost, and results by round
 * and question.
 */
export default {
  aria: 'Account at this bar',
  position: 'Position',
  pending: 'Waiting',
  flat: 'None',
  avgCost: 'Cost',
  nextOpen: 'Next open',
  orderAdd: 'Add at',
  orderReduce: 'Reduce at',
  roundPnl: 'Round',
  realized: 'Realized',
  questionReturn: 'Question',
}
