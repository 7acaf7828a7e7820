/**
 * Supplies the English label for teaching videos as a one-key object.
 */
export default {
  teachVideo: 'Teaching videos',
}
