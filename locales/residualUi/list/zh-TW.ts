/**
 * Traditional Chinese items join with a full-width comma, which needs no space after it.
 */
export default {
  separator: '，',
}
