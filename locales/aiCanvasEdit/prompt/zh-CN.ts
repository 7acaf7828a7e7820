/**
 * Simplified Chinese question block text; the two modes write a passage or filter the stocks.
 */
export default {
  defaultName: '提问',
  name: '提问的名称',
  text: '想知道什么？',
  placeholder: '这些股票有什么共同点？',
  official: '官方文本 · 没有语言模型也能回答',
  starters: '从这些开始',
  mode: '用来做什么',
  answer: '写回答',
  answerHint: '写成结果里的一段',
  filter: '筛股票',
  filterHint: '只把符合的交给下一块',
}
