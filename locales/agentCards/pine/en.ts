/**
 * English text for a script card: its kind, check state, buttons and outcome messages. The badges
 * keep a check on made-up bars apart from a plain check, so the two must not be merged.
 * outcomeTarget joins a symbol with a status text, as in "ABC: Shown on the chart".
 */
export default {
  kind: {
    strategy: 'Strategy',
    indicator: 'Indicator',
  },
  badge: {
    compiled: 'Checked',
    synthetic: 'Checked on made-up bars',
    checkFailed: 'Has errors',
    unvalidated: 'Not checked',
  },
  lines: 'lines: {count}',
  copyCode: 'Copy the code',
  copied: 'Copied',
  openEditor: 'Open in the studio',
  fix: 'Fix it',
  savedLocal: 'Saved to your scripts',
  keptOriginalSave: 'The text in the editor was kept, and nothing was saved',
  keptOriginalImport: 'The text in the editor was kept',
  outcomeTarget: '{symbol}: {status}',
  applied: 'Shown on the chart',
  notConfirmed: 'The chart does not show it',
}
