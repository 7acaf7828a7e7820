/**
 * English texts for alerts grouped by instrument. The `_one` variants spell out the singular, so
 * one alert reads "1 alert", not "1 alerts".
 */
export default {
  count: '{count} instruments',
  count_one: '1 instrument',
  noAlerts: 'No alerts yet',
  stat: '{count} alerts',
  stat_one: '1 alert',
  enabled: '{count} on',
  backtest: '{count} on strategies',
  triggered: '{count} triggered',
  deleteAll: 'Delete all',
  deleteAllConfirm: 'Delete all alerts on this instrument?',
  suspended: 'Suspended',
  expired: 'Expired',
}
