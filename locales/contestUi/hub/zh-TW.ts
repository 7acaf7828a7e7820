/**
 * Words the contest page in Traditional Chinese, including the notice for no contests.
 */
export default {
  title: '比賽',
  back: '返回',
  disabled: '目前沒有比賽',
}
