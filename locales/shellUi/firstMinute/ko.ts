/**
 * Korean pointer label, worded as a short polite sentence under pointer.there.
 */
export default {
  pointer: {
    there: '여기입니다',
  },
}
