/**
 * Simplified Chinese warning that the result shown predates the canvas change.
 */
export default {
  stale: '画布改过了，这是改之前的结果',
}
