/**
 * English texts for holdings on a past day, as today's ledger gives them, so later edits can
 * change that picture. afterSale leaves out quantity and cost, which atTheTime shows.
 */
export default {
  title: 'Holdings on {date}',
  help: 'As your ledger tells it today.',
  noRecords: 'No holdings on record for this day',
  unknownBasis: 'not known on this day',
  quantityCost: '{quantity} at {cost}',
  soldOut: 'sold out',
  beforeBasis: 'The ledger of this holding begins later.',
  conflict: 'An entry up to this day cannot be right. Check the trades.',
  atTheTime: 'Held {quantity} at {cost} · Realized P&L {realized} · Dividends {dividends}',
  afterSale: 'Realized P&L {realized} · Dividends {dividends}',
}
