/**
 * Simplified Chinese texts for settling an unclear instrument; `question` combines {name} and
 * {symbol}.
 */
export default {
  aria: '选择标的',
  ambiguous: '「{query}」可能是：',
  notFound: '没有找到「{query}」，相近的有：',
  notFoundEmpty: '没有找到「{query}」。',
  pickTitle: '问的是这个',
  question: '{name}（{symbol}）走势如何？',
}
