/**
 * English labels for pointing out where a named item is.
 */
export default {
  label: 'Show me',
  show: 'Show where {name} is',
}
