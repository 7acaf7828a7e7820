/**
 * Traditional Chinese label for running again; `run` has the plain 執行.
 */
export default {
  label: '重新執行',
}
