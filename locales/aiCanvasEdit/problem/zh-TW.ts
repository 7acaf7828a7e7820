/**
 * Traditional Chinese hints for gaps to fill, each worded as a next step.
 */
export default {
  promptBlank: '「{name}」還沒寫想問什麼',
  shotBlank: '先選幾檔股票',
  noPrompt: '加一個提問，畫布才知道要回答什麼',
}
