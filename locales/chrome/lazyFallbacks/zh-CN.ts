/**
 * Supplies the Simplified Chinese label for teaching videos under teachVideo.
 */
export default {
  teachVideo: '教学视频',
}
