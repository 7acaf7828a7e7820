/**
 * Money flow table wording; the _one entries hold the singular, as in "1 day in".
 */
export default {
  mainNet: 'Main net',
  trend: 'Trend',
  totalDays: '{count} days',
  totalDays_one: '{count} day',
  streakIn: '{count} days in',
  streakIn_one: '{count} day in',
  streakOut: '{count} days out',
  streakOut_one: '{count} day out',
}
