/**
 * English words for retrying and going back, free of any screen's context.
 */
export default {
  retry: 'Try again',
  back: 'Back',
}
