// Beside which instruments, to whom, and in which edition, a topic is offered as the next question.
import type { Instrument } from '#local-services/market/catalogue/Instrument.ts'
import type { Reading } from '#local-services/operations/agent/tools/AgentTool.ts'
import { openingAhead } from '#local-services/operations/agent/answerer/instrument/instrumentState.ts'
import { EDITION, hasEditionFeature, type EditionFeature } from '#packages/core/markets/edition.ts'

/** Without an `instrument`, the question came without a chart. `asker` has what the account holds, and the question. */
export type Suits = (
  instrument: Instrument | undefined,
  asker: Pick<Reading, 'docs' | 'request' | 'markets'>,
) => boolean

/** Trends, patterns and comparisons need some forty trading days. In calendar days. */
const HISTORY_DAYS = 60

export const toCompanies = (instrument: Instrument | undefined) =>
  instrument === undefined || instrument.type === 'stock'
export const toAShares: Suits = (instrument) => instrument?.assetClass === 'cn-stock'
/** Whatever is known of the mainland's markets alone. */
export const toMainland = (instrument: Instrument | undefined) =>
  EDITION === 'cn' && (instrument === undefined || instrument.assetClass.startsWith('cn-'))
export const toMainlandWith =
  (feature: EditionFeature): Suits =>
  (instrument) =>
    hasEditionFeature(feature) && toMainland(instrument)
/** An index is not traded, and currencies have no common place of trade. */
export const toTraded: Suits = (instrument, asker) =>
  instrument?.type !== 'index' && instrument?.type !== 'forex' && withBars(instrument, asker)
/** Not on the morning of a share's first day. */
export const withBars: Suits = (instrument, { markets }) =>
  instrument === undefined || openingAhead(instrument, markets) === undefined
/** Not to a share in its first days. */
export const withHistory: Suits = (instrument, { markets }) =>
  instrument === undefined || markets.catalogue.day - instrument.listedDay > HISTORY_DAYS
