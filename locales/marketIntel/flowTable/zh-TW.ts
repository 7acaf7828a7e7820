/**
 * Traditional Chinese flow table wording; a single form covers one day and several.
 */
export default {
  mainNet: '主力淨額',
  trend: '走勢',
  totalDays: '{count} 日合計',
  streakIn: '連續 {count} 日流入',
  streakOut: '連續 {count} 日流出',
}
