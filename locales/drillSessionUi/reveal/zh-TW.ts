/**
 * Traditional Chinese texts of a result; `practice` refers to this same question.
 */
export default {
  aria: '題目結果',
  practice: '練習本題',
  poster: '海報',
}
