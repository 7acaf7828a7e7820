/**
 * English text shown when the list of notifications cannot be loaded.
 */
export default {
  loadFailed: 'Failed to load notifications',
}
