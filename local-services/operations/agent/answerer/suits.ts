// Beside which instruments, and in which edition, a topic is offered as the next question.
import type { Instrument } from '#local-services/market/catalogue/Instrument.ts'
import { EDITION, hasEditionFeature, type EditionFeature } from '#packages/core/markets/edition.ts'

/** Undefined stands for a question without a chart. */
export type Suits = (instrument: Instrument | undefined) => boolean

export const toCompanies: Suits = (instrument) => instrument === undefined || instrument.type === 'stock'
export const toAShares: Suits = (instrument) => instrument?.assetClass === 'cn-stock'
/** Whatever is known of the mainland's markets alone. */
export const toMainland: Suits = (instrument) =>
  EDITION === 'cn' && (instrument === undefined || instrument.assetClass.startsWith('cn-'))
export const toMainlandWith =
  (feature: EditionFeature): Suits =>
  (instrument) =>
    hasEditionFeature(feature) && toMainland(instrument)
/** An index is not traded, and currencies have no common place of trade. */
export const toTraded: Suits = (instrument) => instrument?.type !== 'index' && instrument?.type !== 'forex'
