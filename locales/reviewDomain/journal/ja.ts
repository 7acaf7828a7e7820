/**
 * Japanese headings for the day's notes; stock is worded as stocks being watched.
 */
export default {
  today: 'その日のノート',
  section: {
    market: '市場',
    sector: 'セクター',
    opportunity: '候補',
    news: 'ニュース',
    stock: '監視銘柄',
    holdings: '保有銘柄',
    conclusion: '今日の結論',
    plan: '明日のプラン',
  },
}
