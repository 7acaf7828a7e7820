/**
 * English names for market data sources and for the tools that read them. The snake_case keys are
 * tool identifiers, so they must stay as they are in each language while the labels may change.
 * Labels under tool describe work in progress ("Reading quotes"); those under referenceTool use
 * the plain verb ("Screen stocks").
 */
export default {
  source: {
    quotes: 'Quotes',
    resonance: 'Resonance',
    rank: 'Rankings',
    reference: 'Reference data',
  },
  tool: {
    read_realtime_quote: 'Reading quotes',
    read_market_overview: 'Reading the market overview',
    read_resonance_score: 'Reading resonance scores',
    read_chart_patterns: 'Reading chart patterns',
    read_wyckoff_structure: 'Reading Wyckoff structure',
    read_market_news: 'Reading the news flash',
    read_market_calendar: 'Reading the economic & earnings calendar',
    read_dragon_tiger_market: 'Reading the market-wide Dragon-Tiger list',
  },
  referenceTool: {
    read_stock_reference: 'Read stock reference data',
    read_sector: 'Read sector data',
    read_limit_pool: 'Read limit-up stocks',
    screen_stocks: 'Screen stocks',
    read_range_attribution: 'Gather events in this range',
    read_futures_reference: 'Read futures reference data',
  },
}
