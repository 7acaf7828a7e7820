/**
 * English texts for a player's page, one's own included. `rewardDays_one` has its 1 written out,
 * while `rewardDays` needs `{count}`.
 */
export default {
  back: 'Back',
  notFoundTitle: 'This player is not here any more',
  notFoundHint: 'The account was deleted, or the link is old.',
  edit: 'Edit profile',
  selfNote: 'This is how others see you.',
  bioMore: 'More',
  bioLess: 'Less',
  bioDisclaimer: 'Written by the player. Not advice.',
  rewardDays: '{count} reward days',
  rewardDays_one: '1 reward day',
}
