/**
 * English notice of changes awaiting the user; count_one exists because noun and verb both change
 * for 1.
 */
export default {
  count: '{count} changes wait for you',
  count_one: '1 change waits for you',
  view: 'Show',
}
