/*
 * Builds the content of a question about one purchase or sale from the ledger of its holding.
 * `matchTradeLots` pairs sales with purchases; from its pairs come the trades on the other side,
 * and from its open lots what is still held. The same parts are then given twice, as words for the
 * user's question and as data for the agent.
 */
import { instrumentMentionFor, plainMentionLabel } from '#agent/asking/entry/askedObjects.ts'
import type { AskAiOptions } from '#agent/asking/entry/AskAiOptions.ts'
import { tradeObjectKey } from '#agent/asking/entry/entryKeys.ts'
import { t } from '#app/i18n/i18n.ts'
import { holdingInstrument } from '#features/holdings/holdingInstrument.ts'
import { instrumentDisplayName } from '#market-data/instruments/instrumentNames.ts'
import { tradeKindOf, type Holding, type LedgerTrade } from '#packages/core/review/ledger/Holding.ts'
import { buildReviewTradeAskContext } from '#state/review/model/reviewData.ts'
import { matchTradeLots } from './matchTradeLots.ts'

/**
 * A trade with the quantity that counts here, which may be less than the whole trade.
 */
interface Part {
  trade: LedgerTrade
  quantity: number
}

/** Whether there is a question about an entry: not about one that is no trade, nor about a sale of what was never bought. */
export function isTradeAskable(trade: LedgerTrade, trades: readonly LedgerTrade[]): boolean {
  const isTraded = tradeKindOf(trade) === 'trade' && trade.price > 0 && trade.quantity > 0
  // A purchase can be asked about at once, while a sale needs at least one matched purchase.
  return isTraded && (trade.side === 'buy' || matchTradeLots(trades).matchedSales.has(trade.id))
}

/** What the question about a purchase or sale says: the trade, and those that it closed or was closed by. */
export function buildTradeAskRecord(
  holding: Holding,
  trade: LedgerTrade,
  trades: readonly LedgerTrade[],
): Pick<AskAiOptions, 'values' | 'mentions' | 'data' | 'object'> {
  const { matches, openLots } = matchTradeLots(trades)
  // The trade itself counts in full, the others only with the quantity matched to it.
  const own: Part[] = [{ trade, quantity: trade.quantity }]
  const isBuy = trade.side === 'buy'
  const others = matches
    .filter(({ buy, sell }) => (isBuy ? buy : sell).id === trade.id)
    .map(({ buy, sell, quantity }): Part => ({ trade: isBuy ? sell : buy, quantity }))

  const [buys, sells] = isBuy ? [own, others] : [others, own]
  // Only a purchase can have a rest. Of 200 bought and 150 sold, 50 remain.
  const remaining = isBuy ? openLots.find((lot) => lot.trade.id === trade.id)?.remaining : undefined
  const sold = sells.length === 0 ? t('askAi.value.stillHolding') : textOf(sells)
  const stock = holdingInstrument(holding)
  const mention = instrumentMentionFor(stock)
  // Opening positions stay out of the data, but `textOf` still names them.
  const fillsOf = (parts: Part[]) => parts.map((part) => part.trade).filter(({ kind }) => kind !== 'opening')
  const data = buildReviewTradeAskContext({
    date: trade.date,
    holding: { ...holding, instrumentId: holding.instrumentId ?? stock.instrumentId },
    buys: fillsOf(buys),
    sells: fillsOf(sells),
  })
  // The rest is added only after real sales. With none, `sold` already says that all is still
  // held.
  return {
    values: {
      symbol: mention?.label ?? plainMentionLabel(instrumentDisplayName(stock)),
      buy: textOf(buys),
      sell: sells.length > 0 && remaining ? sold + t('askAi.value.remainingHolding', { qty: remaining }) : sold,
    },
    mentions: mention?.mentions ?? [],
    data,
    object: tradeObjectKey(holding.id, trade.id),
  }
}

/**
 * Gives, for example, "2026-01-05 09:31 · 10 × 150": the date, the time if there is one, then
 * price and matched quantity.
 */
function textOf(parts: readonly Part[]): string {
  const texts = parts.map(({ trade, quantity }) => {
    const when =
      trade.kind === 'opening' ? t('askAi.value.openingLot') : [trade.date, trade.time].filter(Boolean).join(' ')
    return `${when} · ${trade.price} × ${quantity}`
  })
  return texts.join(t('askAi.value.itemSeparator'))
}
