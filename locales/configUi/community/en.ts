/**
 * Words two community failures in English: loading scripts and changing a favorite.
 */
export default {
  loadFailed: "Failed to load the community's scripts",
  favoriteFailed: 'The favorite could not be changed',
}
