/**
 * Japanese label for running again; the `run` group has the plain 実行.
 */
export default {
  label: '再実行',
}
