/**
 * Traditional Chinese texts for the Agent's marks; "Agent" is left untranslated throughout.
 */
export default {
  aria: 'Agent 標註',
  title: 'Agent 標註 {count}',
  titleHidden: 'Agent 標註 {count}，已隱藏',
  hide: '隱藏 Agent 標註',
  show: '顯示 Agent 標註',
  clear: '清除 Agent 標註',
  clearConfirm: '再次點擊以清除',
  clearHistory: '清除 Agent 標註',
}
