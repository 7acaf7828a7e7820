/**
 * Japanese market names, looked up by market code; the codes themselves stay untranslated.
 */
export default {
  switchAria: '振り返る市場',
  markets: {
    CN: '中国本土',
    HK: '香港',
    US: '米国',
    GLOBAL: 'グローバル',
  },
  factsTitle: '市場',
}
