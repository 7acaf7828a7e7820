/**
 * Japanese notice that a source is unavailable; the particle は follows {source} directly.
 */
export default {
  unavailable: '{source}は現在利用できません',
}
