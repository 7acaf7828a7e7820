/**
 * Supplies English messages for alert sync, community script installs and WeChat sign-in. The
 * upload, skipped and conflict summaries are short fragments without a full stop, so joiner can
 * link them: "3 uploaded, 10 in all; 1 not accepted". The ruleUnsupported text quotes a limit of
 * 500 alerts per account, which must match the service.
 */
export default {
  cloudAlert: {
    sessionUnavailable: 'Not synced, because you are signed out',
    sessionUnavailableRelogin: 'Sign in again to sync alerts',
    notReady: 'Alert sync has not started yet',
    syncInProgress: 'A sync is already running',
    ruleUnsupported:
      'The service did not accept this alert. Check its instrument and conditions; an account holds 500 at most.',
    versionConflict: 'It was changed on another device, and now shows that version.',
    rejected: 'The service declined the sync',
    requestFailed: 'Failed to sync alerts',
    rulesUpToDate: 'Alerts are up to date',
    rulesUpToDateWithSkipped: '{count} not accepted; the rest are up to date',
    uploadSummary: '{accepted} uploaded, {cloud} in all',
    skippedSummary: '{count} not accepted',
    conflictSummary: '{count} in conflict',
    joiner: '; ',
  },
  community: {
    cloudRecordFailed: 'The script is yours, but the community could not count the install',
  },
  wechat: { loginSuccess: 'Signed in with WeChat', loginFailed: 'The WeChat sign-in failed. Please try again.' },
}
