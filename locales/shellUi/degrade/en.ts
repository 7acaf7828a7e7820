/**
 * English accessible name for a list of affected items, read out by screen readers.
 */
export default {
  itemsAria: 'What is affected',
}
