export default {
  view: 'View',
  join: '{first}. {second}.',
  several: '{count} new awards',
  honor: 'New honour: {name}',
  dialogTitle: 'You have earned this',
  dialogHonors: 'Honours',
  dialogRewards: 'Rewards',
  close: 'Close',
}
