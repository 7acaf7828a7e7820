/**
 * Traditional Chinese recording bar texts, keeping discard and convert-to-text clearly apart.
 */
export default {
  label: '錄音中',
  cancel: '放棄錄音',
  finish: '轉為文字',
}
