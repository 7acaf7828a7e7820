/*
 * Converts an instrument into its wire form for a given day. Names, lot size and adjustability are
 * derived in small functions, so that code which needs only one of these values gets the same one
 * as the catalogue's row.
 */
import { isTraded, statusOn, type Instrument, type Names } from '#local-services/market/catalogue/Instrument.ts'
import { traditionalName } from '#packages/core/instruments/traditionalName.ts'
import { byEdition } from '#packages/core/markets/edition.ts'
import { DEFAULT_CRYPTO_QTY_STEP } from '#packages/core/markets/tradingProfiles.ts'
import type { Day } from '#packages/core/markets/zones/days.ts'
import { BAR_INTERVALS } from '#packages/core/wire/bars.ts'
import type { CatalogInstrument } from '#packages/core/wire/catalogue.ts'
import { STREAM_CHANNELS, type StreamChannel } from '#packages/core/wire/stream.ts'

/**
 * An asset class that is missing here is reported with `adjustmentSupported: false`.
 */
const ADJUSTABLE_CLASSES = ['cn-stock', 'cn-etf', 'hk-stock', 'us-stock']

/**
 * The day decides nothing but the status: whatever `statusOn` returns besides 'inactive' becomes
 * 'active', so clients see two states.
 */
export function toCatalogInstrument(instrument: Instrument, day: Day): CatalogInstrument {
  const { displaySymbol, exchange, provider } = instrument
  // An instrument that isn't traded still offers quotes and bars, but no other channel. The same
  // list goes into the provider's binding and the data plan, so the two can't disagree.
  const channels: readonly StreamChannel[] = isTraded(instrument) ? STREAM_CHANNELS : ['quote', 'bar']
  return {
    instrumentId: instrument.instrumentId,
    displaySymbol,
    name: nameOf(instrument),
    localizedNames: localizedNamesOf(instrument),
    aliases: instrument.aliases,
    assetClass: instrument.assetClass,
    productKind: instrument.productKind,
    exchange,
    marketGroup: instrument.marketGroup,
    sessionProfile: instrument.schedule.profile.label,
    priceTick: instrument.tickSize,
    lotSize: lotSizeOf(instrument),
    currency: instrument.currency,
    status: statusOn(instrument, day) === 'inactive' ? 'inactive' : 'active',
    providerBindings: [{ source: provider, exchange, sourceSymbol: displaySymbol, capabilities: [...channels] }],
    dataPlan: {
      primaryProvider: provider,
      channels,
      intervals: BAR_INTERVALS,
      adjustmentSupported: isAdjustable(instrument),
    },
  }
}

/** What a trade rule reads of an instrument, with the same values that the page has from the catalogue. */
export function tradedForm(instrument: Instrument) {
  const { displaySymbol: code, market, type, tickSize } = instrument
  // The lot size comes from `lotSizeOf` and not straight from the instrument, or a rule would
  // apply another step to a coin than the catalogue reports.
  return { code, market, type, tickSize, lotSize: lotSizeOf(instrument) }
}

export function isAdjustable({ assetClass }: Instrument): boolean {
  return ADJUSTABLE_CLASSES.includes(assetClass)
}

export function nameOf({ names }: Pick<Instrument, 'names'>): string {
  return byEdition({ cn: names.zh, global: names.en })
}

/** By the locale of the page that shows them. */
export function localizedNamesOf({ names: { zh, en } }: { names: Names }): Record<string, string> {
  return { 'zh-CN': zh, 'zh-TW': traditionalName(zh), en }
}

function lotSizeOf({ type, lotSize }: Instrument): number {
  // For crypto the instrument's own `lotSize` is ignored in favour of one default step.
  return type === 'crypto' ? DEFAULT_CRYPTO_QTY_STEP : lotSize
}
