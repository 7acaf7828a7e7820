/**
 * English messages for canvas actions that fail or are refused. Most say what to do next, such as
 * loading the latest version or deleting a canvas; `generic` names no cause.
 */
export default {
  disabled: 'AI canvases are not available at present',
  notFound: 'This canvas no longer exists',
  conflict: 'Another device has changed this canvas. Load the latest version and try again.',
  rateLimited: 'Too many requests at once. Try again in a moment.',
  inProgress: 'An earlier run is still in progress',
  unavailable: 'The service is unavailable. Try again later.',
  closing: 'The account is being deleted, so canvases no longer run',
  canvasLimit: 'There is no room for another canvas. Delete one first.',
  generic: 'The action was not completed. Try again later.',
}
