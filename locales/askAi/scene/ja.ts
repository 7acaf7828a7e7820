/**
 * Japanese labels for asking the AI, one per kind of subject; `any` leaves the subject out.
 */
export default {
  any: 'AIに聞く',
  stock: 'AIにこの銘柄を聞く',
  divergence: 'AIにこのダイバージェンスを聞く',
  alert: 'AIにこのアラートを聞く',
  news: 'AIにこのニュースを聞く',
  research: 'このデータをAIに聞く',
  trade: 'AIにこの取引を聞く',
  holdings: 'AIに保有銘柄を聞く',
  market: 'AIにこの市場を聞く',
  sectors: 'AIにセクターを聞く',
  dragon: 'AIにこのリストを聞く',
}
