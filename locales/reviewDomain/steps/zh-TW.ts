/**
 * Names the five review steps in Traditional Chinese; the label is the subject, the title what to
 * look at in it.
 */
export default {
  market: {
    label: '大盤',
    title: '市場總覽',
  },
  sector: {
    label: '板塊',
    title: '資金流向',
  },
  dragon: {
    label: '龍虎榜',
    title: '大錢動向',
  },
  news: {
    label: '新聞',
    title: '事件線索',
  },
  stock: {
    label: '觀察股',
    title: '觀察股複盤',
  },
}
