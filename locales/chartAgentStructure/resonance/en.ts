/**
 * English texts on how timeframes agree; {outlier} is the direction of the one that differs.
 */
export default {
  all: 'All timeframes: {direction}',
  higher: 'Longer timeframes: {direction}, the shortest: {outlier}',
  lower: 'Shorter timeframes: {direction}, the longest: {outlier}',
  mixed: 'The timeframes disagree',
  unknown: 'The timeframes show no common direction',
}
