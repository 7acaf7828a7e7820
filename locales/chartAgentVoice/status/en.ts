/**
 * English texts shown while speech becomes text, with a way to cancel.
 */
export default {
  processing: 'Writing down what you said…',
  cancelProcessing: 'Cancel',
}
