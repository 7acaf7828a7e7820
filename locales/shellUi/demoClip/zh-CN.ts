/**
 * Simplified Chinese play label, in the media sense and not the game sense.
 */
export default {
  play: '播放',
}
