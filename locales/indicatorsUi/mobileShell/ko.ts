/**
 * Korean name of the classic preset, written as a loanword.
 */
export default {
  presetClassic: '클래식',
}
