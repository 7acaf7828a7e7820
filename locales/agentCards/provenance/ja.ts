/**
 * Japanese notes on a question's origin; the reversed meaning stays a possibility.
 */
export default {
  shortcut: '提案された質問から',
  negation: '質問は逆の意味かもしれません',
}
