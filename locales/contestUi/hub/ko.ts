/**
 * Words the contest page in Korean, including the notice for no contests.
 */
export default {
  title: '대회',
  back: '뒤로',
  disabled: '지금은 대회가 없습니다',
}
