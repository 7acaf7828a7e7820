/**
 * Words the English award notice; join closes both parts with periods itself.
 */
export default {
  view: 'View',
  join: '{first}. {second}.',
  several: '{count} new awards',
  honor: 'New honor: {name}',
  dialogTitle: 'You have earned this',
  dialogHonors: 'Honors',
  dialogRewards: 'Rewards',
  close: 'Close',
}
