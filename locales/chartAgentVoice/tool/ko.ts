/**
 * Korean name for starting a question by voice.
 */
export default {
  start: '음성 질문',
}
