/**
 * Korean market names, looked up by market code; the codes themselves stay untranslated.
 */
export default {
  switchAria: '복기 시장',
  markets: {
    CN: '중국 본토',
    HK: '홍콩',
    US: '미국',
    GLOBAL: '글로벌',
  },
  factsTitle: '시장',
}
