/**
 * Traditional Chinese labels for asking the AI; measure words such as 檔 and 則 suit each subject.
 */
export default {
  any: '問 AI',
  stock: '問 AI 這檔標的',
  divergence: '問 AI 這次背離',
  alert: '問 AI 這次警示',
  news: '問 AI 這則新聞',
  research: '就此資料問 AI',
  trade: '問 AI 這筆交易',
  holdings: '問 AI 這些持股',
  market: '問 AI 這個市場',
  sectors: '問 AI 這些板塊',
  dragon: '問 AI 這份榜單',
}
