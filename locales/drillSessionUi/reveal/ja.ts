/**
 * Japanese texts of a question's result; `practice` is worded as an action.
 */
export default {
  aria: '問題の結果',
  practice: '練習する',
  poster: 'ポスター',
}
