/**
 * Simplified Chinese texts showing what a request rests on; `expired` asks for a new question.
 */
export default {
  expired: '确认时间已过。请重新提问。',
  quote: '你写了「{quote}」',
  basis: {
    followUp: '来自建议的提问',
  },
}
