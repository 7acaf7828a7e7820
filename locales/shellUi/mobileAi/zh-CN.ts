/**
 * Simplified Chinese waiting text, which leaves the name Agent in Latin letters.
 */
export default {
  moduleLoading: '正在加载 Agent…',
}
