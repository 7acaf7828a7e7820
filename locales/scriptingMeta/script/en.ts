export default {
  catalog: {
    notSaved: 'The script could not be saved. Please try again.',
    originalMissing: 'The original script no longer exists. Save it as a new one.',
    writeNotStarted: 'The change could not be saved. Please try again.',
  },
  runner: {
    cancelled: 'The script run was canceled',
    notReady: 'The script studio is not ready yet. Please try again.',
  },
  save: {
    savedLocal: 'Saved on this device',
    cancelled: 'Saving was canceled',
    stoppedWaiting: 'Stopped waiting. The save itself may still finish.',
    accountChanged: 'The account changed, so the script was not saved',
    sourceChanged: 'The code changed, so it was not saved',
    contextChangedNotContinued: 'The script or the account changed, so the save did not continue',
    changedDuringSave: 'The script changed while it was being saved. Please save again.',
    unconfirmedChanged: 'The account changed before the save was confirmed',
    editorClosed: 'The studio was closed before the save finished',
    storageNotReady: 'Storage is not ready yet. Try again in a moment.',
    localFailed: 'The script could not be saved on this device',
    autoFailed: 'The script could not be saved automatically',
  },
}
