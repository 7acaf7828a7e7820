/**
 * Japanese texts showing what a request rests on; 「」 enclose the user's own words.
 */
export default {
  expired: '確認の期限を過ぎました。もう一度質問してください。',
  quote: '入力内容「{quote}」',
  basis: {
    followUp: '提案された質問から',
  },
}
