/**
 * Traditional Chinese names for market data sources and tools. Labels in both groups open with a
 * verb, mostly 讀取, and are looked up by untranslated snake_case keys.
 */
export default {
  source: {
    quotes: '報價',
    resonance: '共振',
    rank: '榜單',
    reference: '參考資料',
  },
  tool: {
    read_realtime_quote: '讀取行情報價',
    read_market_overview: '讀取市場概況',
    read_resonance_score: '讀取共振評分',
    read_chart_patterns: '讀取圖表形態',
    read_wyckoff_structure: '讀取威科夫結構',
    read_market_news: '讀取市場快訊',
    read_market_calendar: '讀取經濟與財報行事曆',
    read_dragon_tiger_market: '讀取全市場龍虎榜',
  },
  referenceTool: {
    read_stock_reference: '讀取個股參考資料',
    read_sector: '讀取板塊資料',
    read_limit_pool: '讀取漲停股',
    screen_stocks: '篩選股票',
    read_range_attribution: '整理區間同期事實',
    read_futures_reference: '讀取期貨參考資料',
  },
}
