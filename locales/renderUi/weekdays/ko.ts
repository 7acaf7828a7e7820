/**
 * Abbreviates Korean weekdays to one syllable, keyed by day, Sunday first.
 */
export default {
  sun: '일',
  mon: '월',
  tue: '화',
  wed: '수',
  thu: '목',
  fri: '금',
  sat: '토',
}
