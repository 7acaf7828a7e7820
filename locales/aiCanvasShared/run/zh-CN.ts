/**
 * Simplified Chinese label for a run; `rerun` puts 重新 before it.
 */
export default {
  label: '运行',
}
