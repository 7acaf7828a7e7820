/**
 * Traditional Chinese strength heading, and the fallback when bars are too few.
 */
export default {
  label: '強度',
  unavailable: 'K 棒太少，無法判斷強度',
}
