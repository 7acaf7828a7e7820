export default {
  source: {
    quotes: '報價',
    resonance: '共振',
    rank: '榜單',
    reference: '參考資料',
  },
}
