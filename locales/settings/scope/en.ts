/**
 * English tags for how far a setting reaches: device, account, charts or desktop.
 */
export default {
  device: 'This device',
  account: 'Account',
  allCharts: 'All charts',
  desktopOnly: 'Desktop only',
}
