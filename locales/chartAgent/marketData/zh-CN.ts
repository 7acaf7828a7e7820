/**
 * Simplified Chinese names for market data sources and tools. Both groups share one verb form,
 * since 读取 does not mark work in progress; the keys remain untranslated identifiers.
 */
export default {
  source: {
    quotes: '报价',
    resonance: '共振',
    rank: '榜单',
    reference: '参考数据',
  },
  tool: {
    read_realtime_quote: '读取行情报价',
    read_market_overview: '读取市场概况',
    read_resonance_score: '读取共振评分',
    read_chart_patterns: '读取图表形态',
    read_wyckoff_structure: '读取威科夫结构',
    read_market_news: '读取市场快讯',
    read_market_calendar: '读取经济与财报日历',
    read_dragon_tiger_market: '读取全市场龙虎榜',
  },
  referenceTool: {
    read_stock_reference: '读取个股参考数据',
    read_sector: '读取板块数据',
    read_limit_pool: '读取涨停股',
    screen_stocks: '筛选股票',
    read_range_attribution: '整理区间同期事实',
    read_futures_reference: '读取期货参考数据',
  },
}
