/**
 * Abbreviates Simplified Chinese weekdays with the prefix 周, Sunday first.
 */
export default {
  sun: '周日',
  mon: '周一',
  tue: '周二',
  wed: '周三',
  thu: '周四',
  fri: '周五',
  sat: '周六',
}
