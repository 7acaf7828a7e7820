/**
 * Traditional Chinese warning that the result shown predates the canvas change.
 */
export default {
  stale: '畫布改過了，這是改之前的結果',
}
