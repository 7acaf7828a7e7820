/**
 * Simplified Chinese flow table wording; streaks put 连续 ahead of the count.
 */
export default {
  mainNet: '主力净额',
  trend: '走势',
  totalDays: '{count} 日合计',
  streakIn: '连续 {count} 日流入',
  streakOut: '连续 {count} 日流出',
}
