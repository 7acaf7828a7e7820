/**
 * English notice that a source is unavailable; the colon lets {source} be any noun.
 */
export default {
  unavailable: '{source}: not available',
}
