/**
 * English introductory notice; confirm and confirmDirect describe two different rules for applying
 * changes.
 */
export default {
  aria: 'Before you begin',
  confirm: 'Nothing in your workspace changes before you confirm.',
  confirmDirect:
    "What you ask for is done at once and can be undone. New alerts, and what can't be taken back, wait for your click.",
  dismiss: 'Got it',
}
