/**
 * Tells in English how current the chart data is. Short states such as "Cached", "Live" and
 * "Delayed" stand beside longer texts that explain them, so the two kinds must not contradict each
 * other.
 */
export default {
  notSelected: 'No instrument',
  loading: 'Loading…',
  updating: 'Updating…',
  cache: 'Cached',
  localCache: 'Bars saved on this device',
  realtime: 'Live',
  officialRealtime: 'Live market data',
  realtimeUpdating: 'Earlier bars are being brought up to date',
  delayed: 'Delayed',
  historicalMinute: 'Minute bars may lag the market',
  minuteCache: 'Cached minute bars',
}
