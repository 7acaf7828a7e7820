/**
 * Traditional Chinese texts showing what a request rests on; `expired` asks for a new question.
 */
export default {
  expired: '確認時間已過。請重新提問。',
  quote: '你寫了「{quote}」',
  basis: {
    followUp: '來自建議的提問',
  },
}
