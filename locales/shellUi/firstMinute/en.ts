/**
 * English pointer label, nested one level down, so its path is pointer.there.
 */
export default {
  pointer: {
    there: 'Here',
  },
}
