/**
 * Supplies the Japanese label for teaching videos under the key teachVideo.
 */
export default {
  teachVideo: '解説動画',
}
