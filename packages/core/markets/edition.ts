import { COUNTRY_MARKETS, type MarketCode } from './marketCode.ts'
import { parseEdition, type Edition } from './parseEdition.ts'

/** Written in by the build. */
declare const KESTRUNE_EDITION: string

export const EDITION: Edition = parseEdition(KESTRUNE_EDITION)

export function getEdition(): Edition {
  return EDITION
}

export function byEdition<Value>(table: Record<Edition, Value>): Value {
  return table[EDITION]
}

/** The market that is meant when none is named. */
export const OWN_MARKET = byEdition<'CN' | 'US'>({ cn: 'CN', global: 'US' })

/** The stock markets that only some editions offer. Korea is offered by all. */
export const EDITION_COUNTRY_STOCK_MARKETS: ReadonlySet<MarketCode> = new Set(
  byEdition<MarketCode[]>({ cn: [], global: COUNTRY_MARKETS.filter((market) => market !== 'KR') }),
)

/** Whether a crypto instrument shows the tag of its trading venue. */
export const SHOW_CRYPTO_VENUE_TAG = byEdition({ cn: false, global: true })

/** Whether analyses carry the notice that they are information, not advice. */
export const SHOW_INFORMATIONAL_FOOTER = byEdition({ cn: false, global: true })

/** Whether a new account can name the invitation that brought its owner. */
export const REGISTER_INVITE_CODE = byEdition({ cn: true, global: false })

const MAINLAND_FEATURES = [
  'northbound',
  'dragon-tiger',
  'daily-brief',
  'teach-video',
  'wechat-official',
  'distributor-center',
  'a-share-training',
] as const

export type EditionFeature = (typeof MAINLAND_FEATURES)[number]

const EDITION_FEATURES = byEdition<readonly EditionFeature[]>({ cn: MAINLAND_FEATURES, global: [] })

export function hasEditionFeature(feature: EditionFeature): boolean {
  return EDITION_FEATURES.includes(feature)
}

/** The markets whose quotes can be read all at once. */
export const QUOTE_SNAPSHOT_MARKETS: ReadonlySet<string> = new Set(byEdition({ cn: ['CN'], global: [] }))
