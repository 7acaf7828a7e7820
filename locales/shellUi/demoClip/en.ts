/**
 * English play label for a clip, a verb that fits a button.
 */
export default {
  play: 'Play',
}
