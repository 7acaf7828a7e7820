/**
 * Traditional Chinese question block text; the two modes write a passage or filter the stocks.
 */
export default {
  defaultName: '提問',
  name: '提問的名稱',
  text: '想知道什麼？',
  placeholder: '這些股票有什麼共同點？',
  official: '官方文字 · 沒有語言模型也能回答',
  starters: '從這些開始',
  mode: '用來做什麼',
  answer: '寫回答',
  answerHint: '寫成結果裡的一段',
  filter: '篩股票',
  filterHint: '只把符合的交給下一塊',
}
