/**
 * Simplified Chinese strength heading, and the fallback when bars are too few.
 */
export default {
  label: '强度',
  unavailable: 'K 线太少，无法判断强度',
}
