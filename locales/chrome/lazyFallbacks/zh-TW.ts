/**
 * Supplies the Traditional Chinese label for teaching videos under teachVideo.
 */
export default {
  teachVideo: '教學影片',
}
