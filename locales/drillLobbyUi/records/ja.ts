/**
 * Japanese wording of the records entry: questions, results and titles.
 */
export default {
  title: '自分の記録',
  hint: '問題・成績・称号',
}
