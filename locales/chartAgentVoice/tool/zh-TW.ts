/**
 * Traditional Chinese name for starting a question by voice.
 */
export default {
  start: '語音提問',
}
