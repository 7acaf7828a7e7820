/**
 * Abbreviates English weekdays to three letters, keyed by day, Sunday first.
 */
export default {
  sun: 'Sun',
  mon: 'Mon',
  tue: 'Tue',
  wed: 'Wed',
  thu: 'Thu',
  fri: 'Fri',
  sat: 'Sat',
}
