export default {
  mainNet: '大口純額',
  trend: '推移',
  totalDays: '{days}日合計',
  streakIn: '{days}日連続流入',
  streakOut: '{days}日連続流出',
}
