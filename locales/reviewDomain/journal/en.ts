/**
 * English headings for the day's review notes, running from the market through holdings to
 * tomorrow's plan.
 */
export default {
  today: 'Notes of the day',
  section: {
    market: 'Market',
    sector: 'Sectors',
    opportunity: 'Opportunities',
    news: 'News',
    stock: 'Stocks',
    holdings: 'Holdings',
    conclusion: 'Conclusion',
    plan: 'Plan for tomorrow',
  },
}
