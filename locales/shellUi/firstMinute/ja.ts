/**
 * Japanese pointer label, a full polite phrase where English has one word.
 */
export default {
  pointer: {
    there: 'ここです',
  },
}
