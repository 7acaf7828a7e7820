/**
 * Words the contest page in English, including the notice for no contests.
 */
export default {
  title: 'Contests',
  back: 'Back',
  disabled: 'There are no contests now',
}
