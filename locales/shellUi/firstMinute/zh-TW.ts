/**
 * Traditional Chinese pointer label under the same nested path as the other languages.
 */
export default {
  pointer: {
    there: '在這裡',
  },
}
