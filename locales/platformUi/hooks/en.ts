/**
 * Words the delisted-instrument notice, chart titles and sign-out dialog in English. The title has
 * two forms, so an absent name leaves no stray gap.
 */
export default {
  symbolCatalog: {
    autoSwitched: '{name} is no longer listed. Another instrument has been opened.',
  },
  lifecycle: {
    chartTitle: '{symbol} · Chart',
    chartTitleWithName: '{name} {symbol} · Chart',
  },
  guardedExit: {
    logoutConfirmTitle: 'Sign out?',
    logoutConfirmMessage: 'Live prices and sync stop on this device.',
    logoutConfirmDetail: 'Your workspace returns when you sign in again.',
    logoutConfirmOk: 'Sign out',
    logoutConfirmCancel: 'Cancel',
  },
}
