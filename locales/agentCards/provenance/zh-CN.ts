/**
 * Simplified Chinese notes on a question's origin, with a hedged opposite-meaning warning.
 */
export default {
  shortcut: '来自建议的提问',
  negation: '你的提问可能是相反的意思',
}
