/**
 * Korean play label for a clip, matching the media sense of "play".
 */
export default {
  play: '재생',
}
