/**
 * Holds English wording for general buttons, notices and color entry. The leading space in
 * colorPicker lets it follow a name directly.
 */
export default {
  close: 'Close',
  cancel: 'Cancel',
  confirm: 'Confirm',
  loading: 'Loading…',
  retry: 'Try again',
  informationalOnly: 'For information only. Not investment advice.',
  automaticColor: 'Follow the theme',
  customColor: 'Custom color',
  colorPicker: ' color picker',
  hexValue: 'hex value',
  hexFormatError: 'Enter a color such as #f23645',
  back: 'Back',
}
