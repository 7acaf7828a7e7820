/**
 * English labels for agent card events; clicked passes {label} through unchanged.
 */
export default {
  backtestScript: 'Script backtested',
  clicked: '{label}',
  markOnChart: 'Key levels marked on the chart',
  runScript: 'Script run',
  source: 'Answer',
  sourceTitle: 'Go to that answer',
}
