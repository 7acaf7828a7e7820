export default {
  source: {
    quotes: 'Quotes',
    resonance: 'Resonance',
    rank: 'Rankings',
    reference: 'Reference data',
  },
}
