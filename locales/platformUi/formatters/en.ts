/**
 * Gives English unit names and relative times; _one keys are singular.
 */
export default {
  lots: 'lots',
  lots_one: 'lot',
  shares: 'shares',
  shares_one: 'share',
  justNow: 'Just now',
  minutesAgo: '{minutes} min ago',
  hoursAgo: '{hours} h ago',
  daysAgo: '{days} d ago',
}
