/**
 * Abbreviates Japanese weekdays to one character, keyed by day, Sunday first.
 */
export default {
  sun: '日',
  mon: '月',
  tue: '火',
  wed: '水',
  thu: '木',
  fri: '金',
  sat: '土',
}
