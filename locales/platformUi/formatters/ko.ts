/**
 * Gives Korean unit names and relative times, with 전 meaning ago.
 */
export default {
  lots: '랏',
  shares: '주',
  justNow: '방금',
  minutesAgo: '{minutes}분 전',
  hoursAgo: '{hours}시간 전',
  daysAgo: '{days}일 전',
}
