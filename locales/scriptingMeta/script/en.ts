export default {
  catalog: {
    notSaved: 'The script could not be saved. Please try again.',
    originalMissing: 'The original script no longer exists. Save it as a new one.',
    writeNotStarted: 'The change could not be saved. Please try again.',
  },
  runner: {
    cancelled: 'The script run was canceled',
    notReady: "The script editor isn't ready yet. Please try again.",
  },
}
