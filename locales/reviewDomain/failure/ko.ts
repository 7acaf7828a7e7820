/**
 * Korean unavailability notice without a particle, whose form would depend on how {source} ends.
 */
export default {
  unavailable: '{source} 사용 불가',
}
