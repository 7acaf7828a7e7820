/**
 * Japanese play label, using the usual media-player word for starting playback.
 */
export default {
  play: '再生',
}
