/**
 * Traditional Chinese market names under untranslated codes; CN appears as A shares, not as a
 * country.
 */
export default {
  switchAria: '複盤市場',
  markets: {
    CN: 'A股',
    HK: '港股',
    US: '美股',
    GLOBAL: '全球',
  },
  factsTitle: '市場',
}
