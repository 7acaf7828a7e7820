/**
 * Gives Traditional Chinese units and relative times, spaced around the number.
 */
export default {
  lots: '手',
  shares: '股',
  justNow: '剛剛',
  minutesAgo: '{minutes} 分鐘前',
  hoursAgo: '{hours} 小時前',
  daysAgo: '{days} 天前',
}
