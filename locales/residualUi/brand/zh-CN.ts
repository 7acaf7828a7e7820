/**
 * Prefixes Simplified Chinese poster text with a name and a separating space.
 */
export default {
  posterPrefix: '澈屿 ',
}
