/**
 * Simplified Chinese texts of a result; `practice` refers to this same question.
 */
export default {
  aria: '题目结果',
  practice: '练习本题',
  poster: '海报',
}
