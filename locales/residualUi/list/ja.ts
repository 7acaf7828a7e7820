/**
 * Japanese lists join with the ideographic comma, which takes no space after it.
 */
export default {
  separator: '、',
}
