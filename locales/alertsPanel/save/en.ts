/**
 * English save states: `retry` means still unsynced, `rejected` means not saved.
 */
export default {
  syncing: 'Saving…',
  retry: 'Not synced yet',
  rejected: 'Not saved',
}
