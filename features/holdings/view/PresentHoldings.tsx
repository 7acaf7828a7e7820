import { useMemo, useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { useNowTicker } from '#app/kit/useNowTicker.ts'
import { holdingInstrument } from '#features/holdings/holdingInstrument.ts'
import { heldInstrumentsOf, type HeldInstrument } from '#features/holdings/pane/heldInstruments.ts'
import { useRawCloses } from '#features/holdings/pane/useRawCloses.ts'
import type { ChangeKind, HoldingChange } from '#features/holdings/recording/recordedRows.ts'
import type { HoldingActionHandler } from '#features/holdings/useHoldingDialogs.tsx'
import { useInstrumentNames } from '#market-data/instruments/instrumentNames.ts'
import { MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import type { Holding } from '#packages/core/review/ledger/Holding.ts'
import type { HoldingDayDiff } from '#packages/core/review/records/HoldingDay.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { buildClosedPositions } from './closedPositions.ts'
import { ClosedPositionsTable } from './ClosedPositionsTable.tsx'
import { HoldingsSummary } from './HoldingsSummary.tsx'
import { HoldingsTable } from './HoldingsTable.tsx'
import { useHoldingIndustryFlows } from './sectors/useHoldingIndustryFlows.ts'

interface PresentHoldingsProps {
  /** All of one currency, with the finished, the hidden and the removed ones. */
  holdings: readonly Holding[]
  /** Those that add to the totals. */
  counted: readonly HeldInstrument[]
  /** The open ones that aren't hidden. */
  held: readonly HeldInstrument[]
  /** Which of the others the table lists in place of the open ones. */
  isListed: ((holding: Holding) => boolean) | undefined
  /** What the last recorded day has changed, also by symbol. */
  diff: HoldingDayDiff | undefined
  changes: ReadonlyMap<string, HoldingChange>
  /** Only what has changed in this way is shown. */
  filter: ChangeKind | null
  onAction: HoldingActionHandler
}

/** What is held now and what it is worth, and how the finished holdings have ended. */
export function PresentHoldings(props: PresentHoldingsProps) {
  const { holdings, counted, held, isListed, diff, changes, filter, onAction } = props
  const { t } = useI18n()
  const { nameOf } = useInstrumentNames()
  const [chosenSector, setSector] = useState<string | null>(null)
  const closes = useRawCloses(counted)
  const nowMs = useNowTicker(MINUTE_MS)
  const flows = useHoldingIndustryFlows(
    held.map(({ holding }) => holding.symbol),
    useAuthStore((auth) => auth.isLoggedIn),
  )
  const sectorOf = ({ symbol }: Holding) => flows.industryOf(symbol) ?? t('holdingDay.view.noIndustry')
  // The choice counts while its chip is shown, which takes two sectors.
  const sectors = new Set(held.map(({ holding }) => sectorOf(holding)))
  const sector = chosenSector !== null && sectors.size > 1 && sectors.has(chosenSector) ? chosenSector : null
  const isShown = (holding: Holding) =>
    (sector === null || sectorOf(holding) === sector) && (!filter || changes.get(holding.symbol)?.kind === filter)
  const listed = isListed ? heldInstrumentsOf(holdings, isListed) : held
  const shown = listed.filter(({ holding }) => isShown(holding))
  const closed = useMemo(
    () => buildClosedPositions(holdings.map((holding) => ({ ...holding, name: nameOf(holdingInstrument(holding)) }))),
    [holdings, nameOf],
  )
  const cleared = new Set(diff?.cleared.map(({ symbol }) => symbol))
  const shownClosed = filter === 'cleared' ? closed.filter(({ symbol }) => cleared.has(symbol)) : closed
  return (
    <>
      {counted.length > 0 && (
        <HoldingsSummary
          counted={counted}
          all={holdings}
          nowMs={nowMs}
          closes={closes}
          flows={flows}
          sector={sector}
          onSector={setSector}
        />
      )}
      {shown.length > 0 && (
        <HoldingsTable held={shown} nowMs={nowMs} closes={closes} changes={changes} onAction={onAction} />
      )}
      {shownClosed.length > 0 && (
        <section>
          <h3>{t('holdingDay.view.closedAria')}</h3>
          <ClosedPositionsTable
            records={shownClosed}
            nowMs={nowMs}
            industryOf={flows.industryOf}
            onOpen={(id) => onAction(id, 'trades')}
          />
        </section>
      )}
    </>
  )
}
