/**
 * English market names, looked up by market code; the codes themselves stay untranslated.
 */
export default {
  switchAria: 'Market under review',
  markets: {
    CN: 'Mainland China',
    HK: 'Hong Kong',
    US: 'United States',
    GLOBAL: 'Global',
  },
  factsTitle: 'Market',
}
