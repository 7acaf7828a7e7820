/**
 * English title and hint of the records entry, without placeholders.
 */
export default {
  title: 'My records',
  hint: 'Questions, statistics and honors',
}
