/**
 * Japanese name for starting a question by voice.
 */
export default {
  start: '音声で質問',
}
