/**
 * Traditional Chinese waiting text; Agent stays untranslated, as in the release notes.
 */
export default {
  moduleLoading: '正在載入 Agent…',
}
