/**
 * Words the caveats attached to a backtest: fill assumptions, ignored arguments, repaired bars,
 * forced closes and signs of look-ahead. Names in braces are slots and must keep their spelling.
 * The percent sign is part of the text, so {pct} takes a bare number: 30, 200 and 15 give "30 of
 * 200 bars (15%)". The two param entries are short phrases rather than sentences, which lets them
 * stand in a list such as {params}. No full stop follows {message} in engineWarning, so the
 * inserted text brings its own.
 */
export default {
  onCloseAssumption: 'Orders fill at the close of the bar that gave the signal. Real trading rarely gets that price.',
  unsupportedParams: 'These arguments of the script have no effect: {params}.',
  paramCurrency: 'currency (no conversion)',
  paramCloseEntriesRule: 'close_entries_rule (order of closing)',
  exitWithoutTriggers: 'Exit orders ignored for lack of a stop, target or trail: {count}.',
  marginCallBar: 'Bar {bar}: a margin call closed a quantity of {qty}.',
  riskHaltBar: 'Bar {bar}: a risk rule halted trading.',
  pendingOrdersAtEnd: 'Orders still unfilled at the end: {count}.',
  openPositionAtEnd: 'A position of {qty} is still open at the end. The return leaves it out.',
  barNan: 'Bar {index} lacked a price and was replaced by a flat bar.',
  barNegative: 'Bar {index} had a price of 0 or below and was replaced by a flat bar.',
  barHighLowSwapped: 'Bar {index} had its high {high} below its low {low}. They were swapped.',
  capitalLost: 'The account lost all its capital on {date}. A real one could not have traded on.',
  engineWarning: 'Part of the script did not run as written: {message}',
  barsRepaired: 'Bars with faulty prices that were repaired: {count}. The console lists them.',
  degradedSevere:
    '{degraded} of {total} bars ({pct}%) have no real high and low. Stops and targets in this result are unreliable.',
  degradedMinor: '{degraded} bars ({pct}%) have no real high and low, which may affect fills.',
  lookahead:
    'This script may read future prices (request.security with lookahead on). Real trading cannot reach these results.',
  chartBars: "The chart's bars",
}
