/**
 * Words short English notices for copying, watchlist duplicates and script forks. Copy texts have
 * plain forms for when no label or reason is available.
 */
export default {
  flowFailed: 'The action failed',
  copied: 'Copied',
  copiedWithLabel: '{label} copied',
  copyFailed: 'Failed to copy',
  copyFailedWithReason: 'Failed to copy: {reason}',
  watchlistDuplicate: '{name} is already in your watchlist',
  forkSuccessTitle: 'Script forked',
  forkSuccessDesc: 'Your copy is under My scripts.',
  forkEmpty: 'The script has no code to fork',
  forkFailed: 'Failed to fork the script',
}
