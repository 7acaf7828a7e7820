/**
 * English messages for a script that does not go straight into the editor or studio.
 * replaceConfirm asks before unsaved text is lost; keptOriginal reports that it stayed.
 */
export default {
  loginFirst: 'Sign in first',
  cancelled: 'Stopped',
  accountChanged: 'The account has changed',
  editorBusy: 'The studio is running another script',
  replaceConfirm: 'The editor holds unsaved text, which this script would replace.',
  replaceConfirmButton: 'Replace',
  keptOriginal: 'The text in the editor was kept',
  editorChanged: 'The editor holds changes of this script that are not saved',
  mainChartOnly: 'The studio runs on the main chart only',
}
