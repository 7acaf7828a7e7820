/**
 * Abbreviates Traditional Chinese weekdays with the prefix 週, Sunday first.
 */
export default {
  sun: '週日',
  mon: '週一',
  tue: '週二',
  wed: '週三',
  thu: '週四',
  fri: '週五',
  sat: '週六',
}
