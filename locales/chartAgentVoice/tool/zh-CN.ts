/**
 * Simplified Chinese name for starting a question by voice.
 */
export default {
  start: '语音提问',
}
