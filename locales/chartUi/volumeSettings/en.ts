/**
 * English volume settings labels; period belongs to the moving average.
 */
export default {
  title: 'Volume settings',
  ma: 'Moving average',
  period: 'Period',
}
