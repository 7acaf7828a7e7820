/**
 * English texts for the holdings step, grouped by where they appear. The sync texts tell entries
 * on this device from synced ones. Both cloudError texts end their own sentence before {error}, so
 * the inserted text should read as a sentence. ledgerConflict counts holdings that sell more than
 * was held.
 */
export default {
  summary: {
    marketValue: 'Market value',
  },
  action: {
    restore: 'Restore',
  },
  delete: {
    title: 'Delete holding',
  },
  sync: {
    synced: 'Synced',
    localOnly: 'Only on this device',
    localPending: 'On this device, not yet synced',
  },
  cloudError: {
    pending: 'Saved on this device, not yet synced. {error}',
    unavailable: 'The latest ledger could not be loaded. {error}',
  },
  row: {
    hide: 'Hide',
    unhide: 'Show again',
    defaultAccount: 'Main account',
  },
  decisionLabel: 'Decision',
  holdingNote: {
    aria: 'Why you hold it',
  },
  dailyNote: {
    label: 'Note on the day',
    placeholder: 'What did the holdings show today?',
  },
  ledgerConflict: 'Holdings that sell more than was held: {count}',
  checkTrades: 'Check trades',
}
