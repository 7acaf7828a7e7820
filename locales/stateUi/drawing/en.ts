/**
 * English notices about saving, loading and syncing drawings. {symbol} appears only in the
 * conflict and size messages, which concern one instrument; the others speak of drawings in
 * general.
 */
export default {
  chooseVersion: 'Choose',
  cloudSyncHint: 'Drawings are saved on this device. Sign in to keep them on all your devices.',
  conflict:
    'The drawings of {symbol} were also changed on another device. Both versions are safe: choose one in the settings.',
  tooLarge:
    'The drawings of {symbol} are too large to sync. They stay on this device. Delete some, and they will sync again.',
  notSaved: 'Your drawings could not be saved. They stay on the chart until you close the page.',
  notLoaded: 'Your drawings could not be loaded. Trying again…',
}
