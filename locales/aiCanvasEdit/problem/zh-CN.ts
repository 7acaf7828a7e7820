/**
 * Simplified Chinese hints for gaps to fill, each worded as a next step.
 */
export default {
  promptBlank: '「{name}」还没写想问什么',
  shotBlank: '先选几只股票',
  noPrompt: '加一个提问，画布才知道要回答什么',
}
