/**
 * Simplified Chinese pointer label; the pointer nesting must stay for lookups by path.
 */
export default {
  pointer: {
    there: '在这里',
  },
}
