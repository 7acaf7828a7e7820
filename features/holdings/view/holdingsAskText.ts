import { t } from '#app/i18n/i18n.ts'
import { formatSignedPercent } from '#state/review/model/model.ts'

/** A question has room for so many names. */
const MAX_ASKED = 12

export interface AskHolding {
  name: string
  currency: string
  /** Today's change of the price, in percent. */
  change: number | null
  marketValue: number | null
  costBasis: number
}

/** The holdings as a question names them: the largest, with today's changes. */
export function buildHoldingsAskText(items: readonly AskHolding[]): string {
  const picked = pickAskHoldings(items, MAX_ASKED)
  const hasCurrencies = new Set(items.map(({ currency }) => currency)).size > 1
  const list = picked
    .map(({ name, currency, change }) => {
      const named = hasCurrencies ? t('askAi.value.holdingWithCurrency', { name, currency }) : name
      return change === null ? named : `${named} ${formatSignedPercent(change)}`
    })
    .join(t('askAi.value.itemSeparator'))
  return picked.length < items.length
    ? t('askAi.value.holdingsTruncated', { shown: picked.length, total: items.length, list })
    : list
}

/** Amounts of two currencies can't be compared, so each currency gives its largest holdings in turn. */
export function pickAskHoldings(items: readonly AskHolding[], limit: number): AskHolding[] {
  const sizeOf = ({ marketValue, costBasis }: AskHolding) => marketValue ?? costBasis
  const currencies = [...new Set(items.map(({ currency }) => currency))].sort()
  const groups = currencies.map((currency) =>
    items.filter((item) => item.currency === currency).sort((a, b) => sizeOf(b) - sizeOf(a)),
  )
  const ranked = groups.flatMap((group) => group.map((item, rank) => ({ item, rank })))
  const picked = new Set(
    ranked
      .sort((a, b) => a.rank - b.rank)
      .slice(0, limit)
      .map(({ item }) => item),
  )
  return groups.flat().filter((item) => picked.has(item))
}
