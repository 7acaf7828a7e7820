/**
 * Japanese flow table wording; 日 suits any count, so no _one entries.
 */
export default {
  mainNet: '大口純額',
  trend: '推移',
  totalDays: '{count}日合計',
  streakIn: '{count}日連続流入',
  streakOut: '{count}日連続流出',
}
