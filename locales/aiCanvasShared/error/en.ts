export default {
  disabled: 'AI reviews are not available at present',
  notFound: 'This workflow no longer exists',
  conflict: 'Another device has changed this workflow. Load the latest version and try again.',
  rateLimited: 'Too many requests. Try again in a moment.',
  inProgress: 'An earlier run is still in progress',
  unavailable: 'The service is unavailable. Try again later.',
  closing: 'The account is being closed, so nothing more can run',
  canvasLimit: 'You have reached the limit of workflows. Delete one first.',
  generic: 'That did not work. Try again.',
}
