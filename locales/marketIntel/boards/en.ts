/**
 * English board labels as a default export; the keys must match the Japanese table.
 */
export default {
  delayed: 'Delayed',
  concept: 'Concepts',
  previous: 'Previous page',
  next: 'Next page',
}
