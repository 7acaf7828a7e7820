/**
 * Japanese names for market data sources and tools. Labels under tool end in the noun form 読み取り,
 * those under referenceTool in a plain verb such as 読み取る, so a new label should follow its own
 * group.
 */
export default {
  source: {
    quotes: '気配・株価',
    resonance: 'シグナル一致',
    rank: 'ランキング',
    reference: '参考データ',
  },
  tool: {
    read_realtime_quote: '現在値を読み取り',
    read_market_overview: '市場概況を読み取り',
    read_resonance_score: 'シグナル一致を読み取り',
    read_chart_patterns: 'チャートパターンを読み取り',
    read_wyckoff_structure: 'ワイコフ構造を読み取り',
    read_market_news: '速報ニュースを読み取り',
    read_market_calendar: '経済・決算カレンダーを読み取り',
    read_dragon_tiger_market: '市場全体の龍虎榜を読み取り',
  },
  referenceTool: {
    read_stock_reference: '銘柄の参考データを読み取る',
    read_sector: 'セクターのデータを読み取る',
    read_limit_pool: 'ストップ高銘柄を読み取る',
    screen_stocks: '銘柄をスクリーニングする',
    read_range_attribution: '区間の出来事を整理する',
    read_futures_reference: '先物の参考データを読み取る',
  },
}
