// Asking about the result of an opening auction.
import { instrumentMentionFor } from '#agent/asking/entry/askedObjects.ts'
import { entryObjectKey } from '#agent/asking/entry/entryKeys.ts'
import { t } from '#app/i18n/i18n.ts'
import type { AuctionFigures } from '#chart/host/askParts.ts'
import {
  isEntryNumber,
  normalizeEntryDate,
  normalizeEntryInstrumentId,
  optionalEntryNumber,
} from '#packages/core/agent/entryChecks.ts'
import type { EntryData } from '#packages/core/agent/TurnRequest.ts'
import { withoutUndefined } from '#packages/core/records/withoutUndefined.ts'
import type { ChartAskPayload } from './ChartAskPayload.ts'

/** Null without a price or its day. */
export function auctionStripAskPayload({ stock, raw, chartIndex, ...figures }: AuctionFigures): ChartAskPayload | null {
  const mention = instrumentMentionFor(stock)
  const date = figures.date.trim()
  // Figures that are only blanks count as missing. The other figures may be empty, and the text
  // then leaves them out.
  if (!mention || !date || !figures.price.trim()) return null
  const { instrumentId } = stock
  return {
    scene: 'chart.auctionStrip',
    values: { symbol: mention.label, date, figures: auctionFiguresText(figures) },
    mentions: mention.mentions,
    stock,
    chartIndex,
    // Without raw numbers the question is still asked, just with null as its data. The null ratio
    // stands before `...raw`, so a ratio in `raw` replaces it.
    extras: () => ({
      data: raw ? auctionObjectEntry({ volumeRatio: null, ...raw, instrumentId, interval: 'intraday', date }) : null,
      object: entryObjectKey('stock-flow', instrumentId),
    }),
  }
}

/**
 * Joins the figures that are there, in the order price, volume ratio, amount. The change has no
 * part of its own: it appears inside the price's text, and a change without a price is left out.
 */
export function auctionFiguresText(figures: Record<'price' | 'change' | 'volumeRatio' | 'amount', string>): string {
  const [price, change, volumeRatio, amount] = [
    figures.price.trim(),
    figures.change.trim(),
    figures.volumeRatio.trim(),
    figures.amount.trim(),
  ]
  return [
    price && t(`askAi.auctionFigure.${change ? 'priceWithChange' : 'price'}`, { value: price, change }),
    volumeRatio && t('askAi.auctionFigure.volumeRatio', { value: volumeRatio }),
    amount && t('askAi.auctionFigure.amount', { value: amount }),
  ]
    .filter(Boolean)
    .join(t('askAi.auctionFigure.separator'))
}

export function auctionObjectEntry({
  interval,
  price,
  changePct,
  amount,
  volumeRatio,
  ...facts
}: {
  /**
   * Unknown, because `normalizeEntryInstrumentId` decides below whether it can be used.
   */
  instrumentId: unknown
  interval: string
  date: string
  price: number
  changePct: number | null
  amount: number | null
  volumeRatio?: number | null
}): EntryData | null {
  const instrumentId = normalizeEntryInstrumentId(facts.instrumentId)
  const date = normalizeEntryDate(facts.date)
  // One failing number among these three voids the whole entry. The volume ratio is not among
  // them, so it can not.
  if (!instrumentId || !date || ![price, changePct, amount].every(isEntryNumber)) return null
  // A null ratio is kept in the entry as null, while an undefined one is taken out by
  // `withoutUndefined`.
  const ratio = volumeRatio === null ? null : optionalEntryNumber(volumeRatio)
  const auction = withoutUndefined({ date, price, changePct, amount, volumeRatio: ratio })
  return { kind: 'chart_object', object: 'auction', instrumentId, interval, auction }
}
