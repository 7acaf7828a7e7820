/**
 * English texts shared across the `chartAgent` group. `listSeparator` includes its trailing space,
 * and `missing` is a dash, distinct from the worded `notProvided`.
 */
export default {
  beijingTime: 'Beijing time',
  localTime: 'local time',
  undo: 'Undo',
  copied: 'Copied',
  copyFailedHint: 'Failed to copy. Select the text and copy it yourself.',
  listSeparator: ', ',
  missing: '—',
  notProvided: 'Not provided',
  loadingConversations: 'Loading conversations…',
  loadMore: 'Show more',
  save: 'Save',
  cancel: 'Cancel',
}
