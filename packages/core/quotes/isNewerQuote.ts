import type { Quote, QuoteQuality } from './Quote.ts'

const QUALITY_RANKS: Record<QuoteQuality, number> = {
  complete: 5,
  partial: 4,
  unspecified: 3,
  warming: 2,
  stale: 1,
  rejected: 0,
}

type RankedQuote = Partial<
  Pick<Quote, 'timestamp' | 'fullQuoteTimestamp' | 'priceOnly' | 'quality' | 'transport' | 'revision' | 'receivedAt'>
>

/** A higher rank is a better quality. A missing or unknown one ranks as "unspecified". */
export function qualityRank(quality: QuoteQuality | undefined): number {
  return QUALITY_RANKS[quality ?? 'unspecified'] ?? QUALITY_RANKS.unspecified
}

/** Whether `incoming` replaces `stored`: time decides, then quality, revision and arrival. A tie goes to `incoming`. */
export function isNewerQuote(stored: RankedQuote, incoming: RankedQuote): boolean {
  // A price taken from a bar is stamped later than the full quote of the same tick, and must not shut that one out.
  const storedTime = stored.priceOnly && !incoming.priceOnly ? stored.fullQuoteTimestamp : stored.timestamp
  const lead =
    knownTime(incoming.timestamp) - knownTime(storedTime) ||
    qualityRank(incoming.quality) - qualityRank(stored.quality) ||
    (incoming.transport === stored.transport && knownRevision(incoming.revision) - knownRevision(stored.revision)) ||
    (incoming.receivedAt ?? 0) - (stored.receivedAt ?? 0)
  return lead >= 0
}

function knownTime(timeMs = 0): number {
  return Number.isFinite(timeMs) && timeMs > 0 ? timeMs : 0
}

function knownRevision(revision = -1): number {
  return Number.isSafeInteger(revision) && revision >= 0 ? revision : -1
}
