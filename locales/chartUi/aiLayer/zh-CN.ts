/**
 * Simplified Chinese texts for the Agent's marks; "Agent" is left untranslated throughout.
 */
export default {
  aria: 'Agent 标注',
  title: 'Agent 标注 {count}',
  titleHidden: 'Agent 标注 {count}，已隐藏',
  hide: '隐藏 Agent 标注',
  show: '显示 Agent 标注',
  clear: '清除 Agent 标注',
  clearConfirm: '再次点击以清除',
  clearHistory: '清除 Agent 标注',
}
