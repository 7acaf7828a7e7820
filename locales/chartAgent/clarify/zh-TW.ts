/**
 * Traditional Chinese texts for settling an unclear instrument; `question` combines {name} and
 * {symbol}.
 */
export default {
  aria: '選擇標的',
  ambiguous: '「{query}」可能是：',
  notFound: '沒有找到「{query}」，相近的有：',
  notFoundEmpty: '沒有找到「{query}」。',
  pickTitle: '問的是這個',
  question: '{name}（{symbol}）走勢如何？',
}
