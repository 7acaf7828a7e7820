/**
 * English warning that the result predates later changes to the canvas.
 */
export default {
  stale: 'The canvas has changed since this run',
}
