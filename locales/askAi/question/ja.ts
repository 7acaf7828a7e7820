/**
 * Japanese ready-made questions for the AI; `sinceAlert` and `newsPrice` share one wording but
 * stay separate keys.
 */
export default {
  today: '今日の値動きは？',
  levels: '節目となる価格は？',
  volume: '出来高の変化は？',
  sinceAlert: 'その後の値動きは？',
  newsMeaning: '何が書かれていますか？',
  newsPrice: 'その後の値動きは？',
  researchMeaning: '何を示していますか？',
  tradeTiming: '取引時のチャートはどの位置でしたか？',
  holdingsToday: '今日の値動きの理由は何ですか？',
  standsOut: '目立った動きは？',
}
