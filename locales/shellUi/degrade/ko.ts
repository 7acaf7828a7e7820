/**
 * Korean accessible name for the affected items, announced rather than drawn as a heading.
 */
export default {
  itemsAria: '영향을 받는 항목',
}
