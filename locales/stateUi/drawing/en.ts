export default {
  cloudSyncHint: 'Drawings are saved on this device. Sign in to keep them on all your devices.',
  notSaved: 'Your drawings could not be saved. They stay on the chart until you close the page.',
  notLoaded: 'Your drawings could not be loaded. Trying again…',
}
