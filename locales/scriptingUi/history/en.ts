/**
 * English labels for a pair of opposite actions, adding and removing a script.
 */
export default {
  enableScript: 'Add script',
  disableScript: 'Remove script',
}
