/*
 * Builds one constant that lists the resolutions, exchanges, symbol types and features of the
 * datafeed. Two tables pair each value with translation keys, and the constant maps their rows to
 * objects whose getters call t anew at each read.
 */
import { t } from '#app/i18n/i18n.ts'

/**
 * Each row holds the value, the name's key and the description's key, in that order, because the
 * mapping below takes them by position.
 */
const EXCHANGES = [
  ['', 'dataUi.datafeed.exchangeAll', 'dataUi.datafeed.exchangeAllDesc'],
  ['SH', 'dataUi.datafeed.exchangeSH', 'dataUi.datafeed.exchangeSHDesc'],
  ['SZ', 'dataUi.datafeed.exchangeSZ', 'dataUi.datafeed.exchangeSZDesc'],
  ['BJ', 'dataUi.datafeed.exchangeBJ', 'dataUi.datafeed.exchangeBJDesc'],
  ['CSI', 'dataUi.datafeed.exchangeCSI', 'dataUi.datafeed.exchangeCSIDesc'],
  ['HK', 'dataUi.datafeed.exchangeHK', 'dataUi.datafeed.exchangeHKDesc'],
  ['FUTURES', 'dataUi.datafeed.exchangeFutures', 'dataUi.datafeed.exchangeFuturesDesc'],
  ['FX', 'dataUi.datafeed.exchangeForex', 'dataUi.datafeed.exchangeForexDesc'],
  ['US', 'dataUi.datafeed.exchangeUS', 'dataUi.datafeed.exchangeUSDesc'],
] as const

const SYMBOL_TYPES = [
  ['', 'dataUi.datafeed.symbolTypeAll'],
  ['stock', 'dataUi.datafeed.symbolTypeStock'],
  ['index', 'dataUi.datafeed.symbolTypeIndex'],
  ['etf', 'dataUi.datafeed.symbolTypeEtf'],
  ['bond', 'dataUi.datafeed.symbolTypeBond'],
  ['futures', 'dataUi.datafeed.symbolTypeFutures'],
  ['forex', 'dataUi.datafeed.symbolTypeForex'],
] as const

/** What the datafeed offers. Names are looked up when they are read, so that they follow the language. */
export const DATAFEED_CONFIGURATION = {
  supportedResolutions: ['1m', '5m', '15m', '30m', '60m', '2h', '4h', '6h', '8h', '12h', '1D', '1W', '1M'],
  exchanges: EXCHANGES.map(([value, nameKey, descriptionKey]) => ({
    value,
    // Spreading the entry into a new object would run this getter once and fix the name in the
    // language of that moment.
    get name() {
      return t(nameKey)
    },
    get desc() {
      return t(descriptionKey)
    },
  })),
  symbolTypes: SYMBOL_TYPES.map(([value, nameKey]) => ({
    value,
    get name() {
      return t(nameKey)
    },
  })),
  supportsSearch: true,
  supportsMarks: false,
  supportsTimescaleMarks: false,
  supportsTime: false,
}
