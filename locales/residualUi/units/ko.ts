/**
 * Korean unit words; trades is a counter, as in "3건".
 */
export default {
  yuan: '위안',
  trades: '건',
}
