export default {
  failed: 'The recording could not be understood',
  empty: 'No speech was heard',
  insecureContext: 'The microphone needs a secure connection to this page',
  unsupported: 'This browser cannot record',
  permissionDenied: 'The microphone is blocked. Allow it in the browser’s settings for this page.',
  noDevice: 'No microphone was found',
}
