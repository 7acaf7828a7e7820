/**
 * Traditional Chinese headings for the day's notes; opportunity is worded as a pool.
 */
export default {
  today: '當日筆記',
  section: {
    market: '大盤',
    sector: '板塊',
    opportunity: '機會池',
    news: '新聞',
    stock: '觀察股',
    holdings: '持股',
    conclusion: '今日結論',
    plan: '明日計畫',
  },
}
