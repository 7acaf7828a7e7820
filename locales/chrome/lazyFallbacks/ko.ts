/**
 * Supplies the Korean label for teaching videos under the key teachVideo.
 */
export default {
  teachVideo: '교육 영상',
}
