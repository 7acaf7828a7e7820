/**
 * English training button texts, and the notice that a single chart is required.
 */
export default {
  button: 'Training',
  buttonTooltip: 'Trade on hidden history, bar by bar',
  singleChartOnly: 'Training uses a single chart. Choose the single layout first.',
}
