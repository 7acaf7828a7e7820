/**
 * Words the contest page in Simplified Chinese, including the notice for no contests.
 */
export default {
  title: '比赛',
  back: '返回',
  disabled: '目前没有比赛',
}
