export default {
  networkRetry: '{label} could not be loaded. Check your connection and try again.',
  reload: 'Reload',
  chart: 'The chart',
}
