export default {
  mainNet: 'Main net',
  trend: 'Trend',
  totalDays: '{days} days',
  streakIn: '{days} days in',
  streakOut: '{days} days out',
}
