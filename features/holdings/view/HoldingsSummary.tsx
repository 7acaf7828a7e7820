/*
 * Sums up the holdings of one currency: their worth, what they earned on the day and in total, and
 * which of them moved the result most. Totals run over all counted rows, while the movers and the
 * sector bar use only the open ones. Realized profit and dividends come from the whole ledger and
 * need no prices. Choosing a sector in the bar is handed to the parent, which owns the selection.
 */
import { useMemo } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import {
  formatHoldingDayLabel,
  formatHoldingNumber,
  formatSignedAmount,
  profitDayLabel,
  valueTone,
} from '#features/holdings/holdingNumbers.ts'
import { isOpenHolding, type HeldInstrument } from '#features/holdings/pane/heldInstruments.ts'
import { sumPaneTotals } from '#features/holdings/pane/holdingValues.ts'
import { useHeldRows } from '#features/holdings/pane/useHeldRows.ts'
import type { RawCloses } from '#features/holdings/pane/useRawCloses.ts'
import { useInstrumentNames } from '#market-data/instruments/instrumentNames.ts'
import { dashedTradeDate } from '#packages/core/markets/zones/tradeDates.ts'
import type { Holding } from '#packages/core/review/ledger/Holding.ts'
import { summarizeHoldings } from '#packages/core/review/ledger/profits.ts'
import { computeSectorWeights, formatFlowAmount, pickDayMovers } from './sectors/sectorShares.ts'
import { SectorShareBar } from './sectors/SectorShareBar.tsx'
import type { IndustryFlows } from './sectors/useHoldingIndustryFlows.ts'

/** What was earned by sales and dividends needs none. */
const withoutPrice = () => null

/**
 * Shared by the summary and the table, so both value the holdings with the same time and closes.
 */
export interface PricedProps {
  held: readonly HeldInstrument[]
  nowMs: number
  /**
   * By the id of the holding, not by its symbol.
   */
  closes: ReadonlyMap<string, RawCloses>
}

interface HoldingsSummaryProps extends Omit<PricedProps, 'held'> {
  /** What adds to the totals, with the hidden holdings and those that were just sold. */
  counted: readonly HeldInstrument[]
  /** With the finished holdings. */
  all: readonly Holding[]
  flows: IndustryFlows
  /** The one that is shown alone. */
  sector: string | null
  onSector: (sector: string | null) => void
}

/** What everything is worth and has earned, and what moved it today. */
export function HoldingsSummary({ counted, all, nowMs, closes, flows, sector, onSector }: HoldingsSummaryProps) {
  const { t } = useI18n()
  const { nameOf } = useInstrumentNames()
  const countedRows = useHeldRows(counted, nowMs, closes)
  // Summed before the filter below, so hidden and just sold holdings count here although they are
  // never named.
  const { marketValue, pnl, todayPnl, pastDay, unknownCount, unpricedCount } = sumPaneTotals(countedRows)
  // Only what the table lists is named.
  const rows = countedRows.flatMap((row, index) => {
    // Relies on `useHeldRows` giving one row for each instrument, in the same order. The rows
    // don't carry the holding that the filter needs.
    const { holding, stock } = counted[index]!
    return isOpenHolding(holding) ? [{ ...row, name: nameOf(stock) }] : []
  })
  // A single priced holding would be the best and the worst at once. Three rows of which only one
  // has a market value aren't compared either.
  const isCompared = rows.filter((row) => row.marketValue !== null).length > 1
  // Unknown day profits later remove boost and drag but leave the outflow, which is picked with
  // the industry flows. In `movers` the first place is the boost and the second the drag, and the
  // list chooses its wording by that index.
  const { boost, drag, outflow } = pickDayMovers(isCompared ? rows : [], flows.mainFlows)
  // One whose profit isn't known may have earned or lost the most.
  const movers = unknownCount > 0 ? [] : [boost, drag]
  // Built from the open rows, so the bar can stand for less than the market value above it, which
  // includes hidden holdings. With a single share there is nothing to compare and no bar is drawn.
  const shares = computeSectorWeights(
    rows.map(({ marketValue: value, symbol }) => ({ marketValue: value, industry: flows.industryOf(symbol) })),
    flows.flowOf,
    t('holdingDay.view.noIndustry'),
  )
  // Depends on the ledger alone, so a price tick doesn't add up all trades again. The price
  // callbacks always give null, and only the two results that need no price are taken.
  const { realizedPnl, dividends } = useMemo(() => summarizeHoldings(all, withoutPrice, withoutPrice), [all])
  // The label is also the React key, so no two may read the same. A null value is passed on as
  // unknown and not turned into 0.
  const metrics: [label: string, value: number | null][] = [
    [profitDayLabel(pastDay, t), todayPnl],
    [t('holdingDay.pane.total'), pnl],
    [t('reviewFlow.capital.realizedPnl'), realizedPnl],
    [t('reviewFlow.capital.dividends'), dividends],
  ]
  return (
    <>
      <section className="holdings-summary" aria-label={t('holdingDay.view.summaryAria')}>
        <div>
          <span>{t('reviewFlow.holdingsStep.summary.marketValue')}</span>
          <strong>{formatHoldingNumber(marketValue)}</strong>
        </div>
        {metrics.map(([label, value]) => (
          <div key={label}>
            <span>{label}</span>
            <b data-tone={valueTone(value)}>{formatSignedAmount(value)}</b>
          </div>
        ))}
        {(unknownCount > 0 || unpricedCount > 0 || boost || drag || outflow) && (
          <ul>
            {unknownCount > 0 && <li>{t('holdingDay.view.withoutDayProfit', { n: unknownCount })}</li>}
            {unpricedCount > 0 && <li>{t('holdingDay.view.withoutPrice', { n: unpricedCount })}</li>}
            {movers.map(
              (mover, index) =>
                mover && (
                  <li key={index}>
                    {t(index === 0 ? 'holdingDay.view.movers.boost' : 'holdingDay.view.movers.drag', {
                      name: mover.name,
                    })}{' '}
                    <span data-tone={valueTone(mover.value)}>{formatSignedAmount(mover.value)}</span>
                    {mover.limit && ` · ${t(`holdingDay.view.movers.limit.${mover.limit}`)}`}
                  </li>
                ),
            )}
            {outflow && (
              <li>
                {t('holdingDay.view.movers.outflow', {
                  name: outflow.name,
                  day: formatHoldingDayLabel(dashedTradeDate(outflow.tradeDate)),
                  amount: formatFlowAmount(outflow.net),
                })}
              </li>
            )}
          </ul>
        )}
      </section>
      {shares.length > 1 && <SectorShareBar shares={shares} selected={sector} onSelect={onSector} />}
    </>
  )
}
