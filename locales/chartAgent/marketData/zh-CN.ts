export default {
  source: {
    quotes: '报价',
    resonance: '共振',
    rank: '榜单',
    reference: '参考数据',
  },
}
