import type { InstrumentId } from '#packages/core/instruments/StockInfo.ts'
import { traditionalName } from '#packages/core/instruments/traditionalName.ts'
import type { AssetType } from '#packages/core/markets/assetType.ts'
import type { MarketCode } from '#packages/core/markets/marketCode.ts'
import type { SessionProfileId } from '#packages/core/markets/sessions/SessionProfile.ts'
import { tradingScheduleOf, type TradingSchedule } from '#packages/core/markets/sessions/TradingSchedule.ts'
import type { Day } from '#packages/core/markets/zones/days.ts'
import { usualNamesOf } from './usualNames.ts'

/**
 * Groups the instruments that track the same thing, by their model keys. They share their random moves, or a future
 * would drift away from its index.
 */
const TRACKERS: [keys: string, volatility: number, market: string, marketShare: number][] = [
  ['000300.SH 510300.SH futures:IF', 0.011, 'CN', 0.96],
  ['000016.SH futures:IH', 0.01, 'CN', 0.96],
  ['000905.SH futures:IC', 0.013, 'CN', 0.96],
  ['000852.SH futures:IM', 0.015, 'CN', 0.96],
  ['399006.SZ 159915.SZ', 0.016, 'CN', 0.96],
  ['HSI.HK 02800.HK', 0.011, 'HK', 0.96],
  ['HSCEI.HK 02828.HK', 0.011, 'HK', 0.96],
  ['HSTECH.HK 03033.HK', 0.016, 'HK', 0.96],
  ['SPX SPY ES1', 0.011, 'US', 0.96],
  ['IXIC QQQ NQ1', 0.014, 'US', 0.96],
  ['DJI YM1', 0.01, 'US', 0.96],
  ['XAU/USD GC1 XAU/USDT', 0.01, 'precious', 0.85],
  ['XAG/USD SI1', 0.017, 'precious', 0.85],
  ['WTI/USD CL1', 0.02, 'oil', 0.85],
  ['futures:AU futures:AU_TD futures:MAU_TD futures:AU9999 futures:AU9995 518880.SH', 0.01, 'precious', 0.9],
  ['futures:AG futures:AG_TD', 0.015, 'precious', 0.9],
]

const UNDERLYING_BY_KEY = new Map(
  TRACKERS.flatMap(([keys, volatility, market, marketShare]) =>
    keys.split(' ').map((tracker, _, [key]) => [tracker, { key: key!, volatility, market, marketShare }] as const),
  ),
)

export interface Names {
  zh: string
  en: string
}

/** Each question looks through those of the whole catalogue several times. */
const writtenNames = new WeakMap<Names, readonly string[]>()

/** How people write the name of an instrument or a board, also in traditional characters. */
export function writtenNamesOf({ names }: { names: Names }): readonly string[] {
  let written = writtenNames.get(names)
  if (!written) writtenNames.set(names, (written = [...new Set([names.zh, traditionalName(names.zh), names.en])]))
  return written
}

/** All names by which people speak of an instrument. */
export function spokenNamesOf({ names, displaySymbol, exchange, futures }: SpokenOf): string[] {
  const product = futures?.kind === 'main' ? names.zh.replace('主连', '') : ''
  const isOfIndex = exchange === 'CFFEX'
  // Whoever says "螺纹钢" means its main contract. 苹果 is a company as well, and 沪深300 an index.
  const isOwnName = !isOfIndex && product.length > 1 && product !== '苹果'
  const kinds = ['期货', ...(isOwnName ? [''] : []), ...(isOfIndex ? ['期指'] : [])]
  const spoken = product ? kinds.map((kind) => product + kind) : []
  const ofProduct = spoken.flatMap((name) => [name, traditionalName(name)])
  return [...new Set([...writtenNamesOf({ names }), ...ofProduct, ...usualNamesOf(displaySymbol)])]
}

type SpokenOf = Pick<Instrument, 'names' | 'displaySymbol' | 'exchange' | 'futures'>

/** How an instrument's days come about. Instruments with the same `key` follow one path. */
export interface PriceModel {
  key: string
  /** The first day of the path. */
  firstDay: Day
  /** The price that the path is pulled towards, and its issue price. */
  referencePrice: number
  /** The deviation of a usual day's return. */
  volatility: number
  /** The market whose moves it shares, and how much of its variance they explain. */
  market: string
  marketShare: number
  sector?: string
  /** A usual day's volume, in lots. */
  dailyLots: number
}

type FuturesRole = { kind: 'index' } | { kind: 'main' } | { kind: 'dated'; deliveryMonth: number }

export interface Instrument {
  instrumentId: InstrumentId
  /** The symbol as users write it: 600519.SH, AAPL, RB9999.SHF, EUR/USD. */
  displaySymbol: string
  names: Names
  aliases: string[]
  market: MarketCode
  type: AssetType
  assetClass: string
  productKind: string
  exchange: string
  marketGroup: string
  /** The data vendor that would deliver its prices if they were real. */
  provider: string
  currency: string
  tickSize: number
  /** Volume comes in multiples of this. */
  lotSize: number
  /** Turnover is price × volume × this. */
  multiplier: number
  schedule: TradingSchedule
  model: PriceModel
  listedDay: Day
  /** The last day on which it trades; infinite while no end is in sight. */
  lastDay: Day
  /** After `lastDay` it stays listed, but does not trade. */
  isSuspended?: boolean
  /** A new listing closes at the upper limit on its first days. */
  isNewListing?: boolean
  industry?: string
  concepts?: string[]
  /** At the listing. `booksOf` tells how many there are later. */
  sharesOutstanding?: number
  /** What the company gives its shareholders once a year; nothing when undefined. */
  dividends?: 'cash' | 'cashAndShares' | undefined
  futures?: FuturesRole
}

type Defaulted = 'aliases' | 'lotSize' | 'multiplier' | 'listedDay' | 'lastDay' | 'productKind' | 'provider'

export type InstrumentFacts = Omit<Instrument, Defaulted | 'schedule'> &
  Partial<Pick<Instrument, Defaulted>> & { sessionProfile?: SessionProfileId }

export function defineInstrument({ sessionProfile, ...facts }: InstrumentFacts): Instrument {
  return {
    aliases: [],
    lotSize: 1,
    multiplier: 1,
    listedDay: facts.model.firstDay,
    lastDay: Infinity,
    productKind: facts.assetClass,
    provider: facts.instrumentId.startsWith('cn.') ? 'tushare' : 'infoway',
    schedule: tradingScheduleOf({
      symbol: facts.displaySymbol,
      market: facts.market,
      type: facts.type,
      sessionProfile,
    }),
    ...facts,
    model: { ...facts.model, ...UNDERLYING_BY_KEY.get(facts.model.key) },
  }
}

/** Nobody buys or sells an index itself. */
export function isTraded({ type }: Instrument): boolean {
  return type !== 'index'
}

export function statusOn(instrument: Instrument, day: Day): 'active' | 'suspended' | 'inactive' {
  if (day <= instrument.lastDay) return 'active'
  return instrument.isSuspended ? 'suspended' : 'inactive'
}
