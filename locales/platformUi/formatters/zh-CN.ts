/**
 * Gives Simplified Chinese units and relative times, spaced around the number.
 */
export default {
  lots: '手',
  shares: '股',
  justNow: '刚刚',
  minutesAgo: '{minutes} 分钟前',
  hoursAgo: '{hours} 小时前',
  daysAgo: '{days} 天前',
}
