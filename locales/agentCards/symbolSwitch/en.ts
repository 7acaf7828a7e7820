/**
 * English button text for opening another symbol, with {name} placed last.
 */
export default {
  apply: 'Open {name}',
}
