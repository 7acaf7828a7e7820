/**
 * Holds the English status bar texts; names in braces are slots.
 */
export default {
  dataSource: 'Data source',
  priceAnnouncement: '{label}: {price}, {change}',
  resetZoom: "Reset the chart's view",
  zoomAria: 'Zoom {percent}%. Reset the view.',
  signInForLive: 'Sign in for simulated prices',
}
