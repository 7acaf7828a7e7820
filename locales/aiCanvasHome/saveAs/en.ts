export default {
  unsavable: 'This part of the answer cannot be saved',
  inProgress: 'The answer is still being written. Save it once it is complete.',
  notFound: 'The answer no longer exists',
  disabled: 'Answers cannot be saved as canvases at present',
  failed: 'The answer could not be saved as a canvas. Try again later.',
}
