/**
 * Traditional Chinese names for holding decisions; unknown reads as still to be judged.
 */
export default {
  hold: '繼續持有',
  add: '加碼',
  reduce: '減碼',
  exit: '出清',
  watch: '觀察',
  unknown: '待判斷',
}
