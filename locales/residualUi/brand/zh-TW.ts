/**
 * Prefixes Traditional Chinese poster text with the words for daily review.
 */
export default {
  posterPrefix: '每日複盤 ·',
}
