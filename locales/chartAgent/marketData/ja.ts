export default {
  source: {
    quotes: '気配・株価',
    resonance: 'シグナル一致',
    rank: 'ランキング',
    reference: '参考データ',
  },
}
