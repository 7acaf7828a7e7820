/**
 * Japanese label for a run; `rerun` prefixes the same word with 再.
 */
export default {
  label: '実行',
}
