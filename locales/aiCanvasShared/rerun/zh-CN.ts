/**
 * Simplified Chinese label for running again; `run` has the plain 运行.
 */
export default {
  label: '重新运行',
}
