export default {
  aria: 'Before you begin',
  confirm: 'Nothing in your workspace changes before you confirm.',
  confirmDirect: 'Changes to a chart show at once and can be undone. Anything else waits for your click.',
  dismiss: 'Got it',
}
