/**
 * English hints for gaps to fill: blank question, no stocks, no question.
 */
export default {
  promptBlank: '{name}: write what you want to know first',
  shotBlank: 'Choose some stocks first',
  noPrompt: 'Add a question, so that the canvas has something to answer',
}
