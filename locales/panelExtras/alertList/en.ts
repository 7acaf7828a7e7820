/**
 * Wording that names an alert by its source. Entries ending in Tf add a timeframe; the others work
 * without one.
 */
export default {
  unnamed: 'Unnamed',
  scriptSource: 'Script {name}',
  patternSource: 'Pattern {name}',
  divergence: 'Divergence',
  divergenceTf: 'Divergence on {timeframe}',
  indicatorCross: 'Indicator cross',
  indicatorCrossTf: 'Indicator cross on {timeframe}',
  drawing: 'Drawing',
  drawingSource: 'Drawing {id}',
}
