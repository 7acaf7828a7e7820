export default {
  source: {
    quotes: '시세',
    resonance: '신호 일치',
    rank: '순위',
    reference: '참고 데이터',
  },
}
