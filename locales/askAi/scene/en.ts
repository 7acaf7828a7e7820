/**
 * English labels for asking the AI, worded by what is asked about. `any` names no subject, the
 * others point at one.
 */
export default {
  any: 'Ask AI',
  stock: 'Ask AI about this',
  divergence: 'Ask AI about this divergence',
  alert: 'Ask AI about this alert',
  news: 'Ask AI about this news',
  research: 'Ask AI about this data',
  trade: 'Ask AI about this trade',
  holdings: 'Ask AI about these holdings',
  market: 'Ask AI about this market',
  sectors: 'Ask AI about these sectors',
  dragon: 'Ask AI about this list',
}
