export default {
  mainNet: 'Main net',
  trend: 'Trend',
  totalDays: '{days} days',
  streakIn: '{count} days in',
  streakIn_one: '{count} day in',
  streakOut: '{count} days out',
  streakOut_one: '{count} day out',
}
