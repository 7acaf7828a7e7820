/**
 * Names the five review steps in Simplified Chinese; the label is the subject, the title what to
 * look at in it.
 */
export default {
  market: {
    label: '大盘',
    title: '市场总览',
  },
  sector: {
    label: '板块',
    title: '资金流向',
  },
  dragon: {
    label: '龙虎榜',
    title: '大钱动向',
  },
  news: {
    label: '资讯',
    title: '事件线索',
  },
  stock: {
    label: '观察股',
    title: '观察股复盘',
  },
}
