/**
 * Traditional Chinese notes on a question's origin, with a hedged opposite-meaning warning.
 */
export default {
  shortcut: '來自建議的提問',
  negation: '你的提問可能是相反的意思',
}
