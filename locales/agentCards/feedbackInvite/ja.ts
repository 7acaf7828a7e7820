/**
 * Japanese text asking whether an answer helped; declining is worded "not now".
 */
export default {
  prompt: '役に立ちましたか？',
  dismiss: '今はしない',
}
