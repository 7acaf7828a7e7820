/**
 * English voice input errors, one per cause; insecureContext is separate because browsers withhold
 * the microphone from pages on insecure connections.
 */
export default {
  failed: 'The recording did not work. Try again.',
  empty: 'No speech was heard',
  insecureContext: 'The microphone needs a secure connection to this page',
  unsupported: 'This browser cannot record',
  permissionDenied: "The microphone is blocked. Allow it in the browser's settings for this page.",
  noDevice: 'No microphone was found',
}
