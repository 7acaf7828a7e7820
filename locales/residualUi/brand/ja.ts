/**
 * Prefixes Japanese poster text with a name and a separating space.
 */
export default {
  posterPrefix: '澈嶼 ',
}
