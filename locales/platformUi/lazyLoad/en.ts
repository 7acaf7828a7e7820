/**
 * Words load failures in English; "The chart" fits {label} opening the sentence.
 */
export default {
  networkRetry: '{label} could not be loaded. Check your network and try again.',
  reload: 'Reload',
  chart: 'The chart',
}
