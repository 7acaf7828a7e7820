export default {
  close: 'Close',
  cancel: 'Cancel',
  confirm: 'Confirm',
  loading: 'Loading…',
  retry: 'Try again',
  informationalOnly: 'For information only. Not investment advice.',
  automaticColor: 'Follow the theme',
  customColor: 'Custom color',
}
