import { useMemo } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { formatHoldingNumber, formatSignedAmount, valueTone } from '#features/holdings/holdingNumbers.ts'
import type { HeldInstrument } from '#features/holdings/pane/heldInstruments.ts'
import { sumPaneTotals } from '#features/holdings/pane/holdingValues.ts'
import { useHeldRows } from '#features/holdings/pane/useHeldRows.ts'
import type { RawCloses } from '#features/holdings/pane/useRawCloses.ts'
import { useInstrumentNames } from '#market-data/instruments/instrumentNames.ts'
import { decimalSum } from '#packages/core/math/Decimal.ts'
import { computePositionFromTrades } from '#packages/core/review/ledger/computePositionFromTrades.ts'
import { ledgerTradesOf, type Holding } from '#packages/core/review/ledger/Holding.ts'
import { computeSectorWeights, formatFlowAmount, pickDayMovers } from './sectors/sectorShares.ts'
import { SectorShareBar } from './sectors/SectorShareBar.tsx'
import type { IndustryFlows } from './sectors/useHoldingIndustryFlows.ts'

export interface PricedProps {
  held: readonly HeldInstrument[]
  nowMs: number
  closes: ReadonlyMap<string, RawCloses>
}

interface HoldingsSummaryProps extends PricedProps {
  /** With the finished holdings. */
  all: readonly Holding[]
  flows: IndustryFlows
  /** The one that is shown alone. */
  sector: string | null
  onSector: (sector: string | null) => void
}

/** What everything is worth and has earned, and what moved it today. */
export function HoldingsSummary({ held, all, nowMs, closes, flows, sector, onSector }: HoldingsSummaryProps) {
  const { t } = useI18n()
  const { nameOf } = useInstrumentNames()
  const rows = useHeldRows(held, nowMs, closes).map((row, index) => ({ ...row, name: nameOf(held[index]!.stock) }))
  // A suspended share has no price. The others are worth something all the same.
  const priced = rows.filter((row) => row.marketValue !== null)
  const { marketValue, pnl, todayPnl } = sumPaneTotals(priced)
  const compared = priced.length > 1 ? rows : []
  const unpricedCount = compared.filter((row) => row.marketValue === null).length
  const { boost, drag, outflow } = pickDayMovers(compared, flows.mainFlows)
  const shares = computeSectorWeights(
    rows.map(({ marketValue: value, symbol }) => ({ marketValue: value, industry: flows.industryOf(symbol) })),
    flows.flowOf,
    t('holdingDay.view.noIndustry'),
  )
  const [realizedPnl, dividends] = useMemo(() => {
    const positions = all
      .filter(({ deletedAt }) => !deletedAt)
      .map((holding) => computePositionFromTrades(ledgerTradesOf(holding)))
    const sumOf = (field: 'realizedPnl' | 'dividends') =>
      positions.reduce((sum, position) => decimalSum(sum, position[field]), 0)
    return [sumOf('realizedPnl'), sumOf('dividends')]
  }, [all])
  const metrics: [labelKey: string, value: number | null][] = [
    ['holdingDay.pane.today', todayPnl],
    ['holdingDay.pane.total', pnl],
    ['reviewFlow.capital.realizedPnl', realizedPnl],
    ['reviewFlow.capital.dividends', dividends],
  ]
  return (
    <>
      <section className="holdings-summary" aria-label={t('holdingDay.view.summaryAria')}>
        <div>
          <span>{t('reviewFlow.holdingsStep.summary.marketValue')}</span>
          <strong>{formatHoldingNumber(marketValue)}</strong>
        </div>
        {metrics.map(([labelKey, value]) => (
          <div key={labelKey}>
            <span>{t(labelKey)}</span>
            <b data-tone={valueTone(value)}>{formatSignedAmount(value)}</b>
          </div>
        ))}
        {rows.length > 1 && (
          <ul>
            {unpricedCount > 0 && <li>{t('holdingDay.view.withoutPrice', { n: unpricedCount })}</li>}
            {[boost, drag].map(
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
                {t('holdingDay.view.movers.outflow', { name: outflow.name, amount: formatFlowAmount(outflow.net) })}
              </li>
            )}
          </ul>
        )}
      </section>
      {shares.length > 1 && <SectorShareBar shares={shares} selected={sector} onSelect={onSector} />}
    </>
  )
}
