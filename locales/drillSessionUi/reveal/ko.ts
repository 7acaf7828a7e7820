/**
 * Korean texts of a question's result; `practice` is worded as an action.
 */
export default {
  aria: '문제 결과',
  practice: '연습하기',
  poster: '포스터',
}
