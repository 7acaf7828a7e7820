import { memo, useMemo, useState, type ReactNode } from 'react'
import { AskAiButton } from '#agent/asking/entry/AskAiButton.tsx'
import { formatInstrumentPrice } from '#app/i18n/numbers/formatInstrumentPrice.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { classNames } from '#app/kit/classNames.ts'
import { FilterChips, ToggleChips } from '#app/kit/form/choice/Chips.tsx'
import { EmptyState } from '#app/kit/status/states/EmptyState.tsx'
import { useNowTicker } from '#app/kit/useNowTicker.ts'
import {
  formatHoldingNumber,
  formatSignedAmount,
  sharedDecimals,
  valueTone,
} from '#features/holdings/holdingNumbers.ts'
import { LedgerStatus } from '#features/holdings/LedgerStatus.tsx'
import { heldInstrumentsOf, pricedRowOf, type HeldInstrument } from '#features/holdings/pane/heldInstruments.ts'
import { HoldingRowMenu } from '#features/holdings/pane/HoldingRowMenu.tsx'
import { sumPaneTotals } from '#features/holdings/pane/liveHoldingQuote.ts'
import { useHeldRow, useHeldRows } from '#features/holdings/pane/useHeldRows.ts'
import { useRawCloses, type RawCloses } from '#features/holdings/pane/useRawCloses.ts'
import { holdingInstrument } from '#features/holdings/holdingInstrument.ts'
import { useHoldingDialogs, type HoldingActionHandler } from '#features/holdings/useHoldingDialogs.tsx'
import { askAboutHoldings, HOLDINGS_SCENE } from '#features/review/asking/askAboutHoldings.ts'
import { instrumentDisplayName, useInstrumentNames } from '#market-data/instruments/instrumentNames.ts'
import { selectQuote } from '#market-data/quotes/quotesStore.ts'
import { useMobileWatchlistQuotes } from '#market-data/quotes/watchlist/useMobileWatchlistQuotes.ts'
import { MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { decimalProduct, decimalSum } from '#packages/core/math/Decimal.ts'
import { withRealMinus } from '#packages/core/numbers/decimals.ts'
import { computePositionFromTrades } from '#packages/core/review/ledger/computePositionFromTrades.ts'
import {
  CAPITAL_CURRENCY,
  holdingCurrency,
  ledgerTradesOf,
  type Holding,
} from '#packages/core/review/ledger/Holding.ts'
import { formatSignedPercent } from '#state/review/model/model.ts'
import { useReviewWorkspaceStore } from '#state/review/useReviewWorkspaceStore.ts'
import { clearLedger } from './clearLedger.ts'
import { buildClosedPositions } from './closedPositions.ts'
import { buildHoldingsAskText, type AskHolding } from './holdingsAskText.ts'
import { ClosedPositionsTable } from './ClosedPositionsTable.tsx'
import './HoldingsView.css'

type Listed = 'hidden' | 'removed'
const LISTED: Record<Listed, (holding: Holding) => boolean> = {
  hidden: ({ deletedAt, status }) => !deletedAt && status === 'hidden',
  removed: ({ deletedAt }) => Boolean(deletedAt),
}

type SortKey = 'name' | 'quantity' | 'cost' | 'marketValue' | 'pnl' | 'todayPnl'

interface Sort {
  key: SortKey
  dir: 'asc' | 'desc'
  /** When it was asked for. The prices of that moment place the rows. */
  atMs: number
}

const COST_DECIMALS = 3

interface HoldingsViewProps {
  /** A panel scrolls by itself. The embedded form grows with its content, inside a page that scrolls. */
  variant?: 'panel' | 'embedded'
  /** Whether the agent can be asked about the holdings. */
  ask?: boolean
  /** Stands below everything else. */
  footer?: ReactNode
  /** A question is on its way to the agent's panel, which nothing should cover. The review's window minimizes by itself. */
  onAsked?: () => void
}

/** All holdings of one currency with what they are worth, how the finished ones ended, and the ways to change them. */
export function HoldingsView({ variant = 'embedded', ask = false, footer, onAsked }: HoldingsViewProps) {
  const { t } = useI18n()
  const { nameOf } = useInstrumentNames()
  const holdings = useReviewWorkspaceStore((review) => review.holdings)
  const { act, open, dialogs } = useHoldingDialogs(onAsked)
  const [chosenCurrency, setCurrency] = useState('')
  const [listed, setListed] = useState<Listed | null>(null)
  const currencies = useMemo(() => currenciesOf(holdings), [holdings])
  const currency = currencies.includes(chosenCurrency) ? chosenCurrency : currencies[0]
  const ofCurrency = useMemo(
    () => holdings.filter((holding) => holdingCurrency(holding) === currency),
    [holdings, currency],
  )
  const held = useMemo(() => heldInstrumentsOf(ofCurrency), [ofCurrency])
  const countOf = (value: Listed) => ofCurrency.filter(LISTED[value]).length
  const shown = useMemo(
    () => (listed ? heldInstrumentsOf(ofCurrency, LISTED[listed]) : held),
    [listed, ofCurrency, held],
  )
  useMobileWatchlistQuotes(held.map(({ stock }) => stock))
  const closes = useRawCloses(held)
  const nowMs = useNowTicker(MINUTE_MS)
  const closed = useMemo(
    () =>
      buildClosedPositions(
        ofCurrency.map((holding) => ({ ...holding, name: nameOf(holdingInstrument(holding)) })),
        (holding) => selectQuote(holdingInstrument(holding))?.price ?? null,
      ),
    [ofCurrency, nameOf],
  )

  return (
    <div className={classNames('holdings-view', `holdings-view--${variant}`)}>
      <LedgerStatus />
      <div className="holdings-view__bar">
        {currencies.length > 1 && (
          <FilterChips
            aria-label={t('holdingDay.view.currencyAria')}
            options={currencies.map((value) => ({ value, label: value }))}
            value={currency!}
            onChange={setCurrency}
          />
        )}
        <ToggleChips
          aria-label={t('holdingDay.view.listedAria')}
          options={(['hidden', 'removed'] as const)
            .filter((value) => countOf(value) > 0)
            .map((value) => ({ value, label: t(`holdingDay.view.${value}`), count: countOf(value) }))}
          pressed={listed ? [listed] : []}
          onToggle={(value) => setListed(value === listed ? null : value)}
        />
        <span className="holdings-view__actions">
          {ask && held.length > 0 && (
            <AskAiButton
              size="sm"
              scene={HOLDINGS_SCENE}
              onAsk={() => {
                const { reviewDate } = useReviewWorkspaceStore.getState()
                askAboutHoldings(buildHoldingsAskText(askHoldingsOf(holdings)), reviewDate, onAsked)
              }}
            />
          )}
          <Button size="sm" onClick={() => open({ kind: 'capital' })}>
            {t('reviewFlow.capital.aria')}
          </Button>
          <Button size="sm" variant="primary" onClick={() => open({ kind: 'add' })}>
            {t('reviewFlow.addHolding.title')}
          </Button>
        </span>
      </div>
      {holdings.length === 0 && (
        <EmptyState title={t('holdingDay.pane.empty')} description={t('holdingDay.pane.emptyHint')} />
      )}
      {held.length > 0 && <HoldingsSummary held={held} all={ofCurrency} nowMs={nowMs} closes={closes} />}
      {shown.length > 0 && <HoldingsTable held={shown} nowMs={nowMs} closes={closes} onAction={act} />}
      {closed.length > 0 && (
        <section>
          <h3>{t('holdingDay.view.closedAria')}</h3>
          <ClosedPositionsTable records={closed} onOpen={(id) => act(id, 'trades')} />
        </section>
      )}
      {holdings.length > 0 && (
        <Button size="sm" variant="ghost" className="holdings-view__clear" onClick={() => void clearLedger()}>
          {t('holdingDay.clear.open')}
        </Button>
      )}
      {footer}
      {dialogs}
    </div>
  )
}

interface PricedProps {
  held: readonly HeldInstrument[]
  nowMs: number
  closes: ReadonlyMap<string, RawCloses>
}

function HoldingsSummary({ held, all, nowMs, closes }: PricedProps & { all: readonly Holding[] }) {
  const { t } = useI18n()
  const { marketValue, pnl, todayPnl } = sumPaneTotals(useHeldRows(held, nowMs, closes))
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
    <section className="holdings-summary" aria-label={t('holdingDay.view.summaryAria')}>
      <div>
        <span>{t('reviewFlow.holdingsStep.summary.marketValue')}</span>
        <strong>{formatHoldingNumber(marketValue)}</strong>
      </div>
      {metrics.map(([labelKey, value]) => (
        <div key={labelKey}>
          <span>{t(labelKey)}</span>
          <b className={`hv-${valueTone(value)}`}>{formatSignedAmount(value)}</b>
        </div>
      ))}
    </section>
  )
}

interface HoldingsTableProps extends PricedProps {
  onAction: HoldingActionHandler
}

function HoldingsTable({ held, nowMs, closes, onAction }: HoldingsTableProps) {
  const { t } = useI18n()
  const { nameOf } = useInstrumentNames()
  const [sort, setSort] = useState<Sort | null>(null)
  // Rows are placed when somebody asks for an order. Later ticks never move them.
  const sorted = useMemo(() => {
    if (!sort) return held
    const keyed = held.map((own) => {
      const row = pricedRowOf(own, selectQuote(own.stock), sort.atMs, closes.get(own.holding.id))
      return { own, value: sort.key === 'name' ? nameOf(own.stock) : row[sort.key] }
    })
    const sign = sort.dir === 'asc' ? 1 : -1
    return keyed.sort((a, b) => sign * compareValues(a.value, b.value)).map(({ own }) => own)
  }, [held, sort, closes, nameOf])
  const header = (id: SortKey, labelKey: string) => ({
    id,
    label: t(labelKey),
    sort,
    onSort: () => setSort({ key: id, dir: sort?.key === id && sort.dir === 'desc' ? 'asc' : 'desc', atMs: Date.now() }),
  })
  return (
    <table className="holdings-table" aria-label={t('holdingDay.view.title')}>
      <thead>
        <tr>
          <HoldingsSortHeader {...header('name', 'holdingDay.view.col.nameCode')} align="left" />
          <HoldingsSortHeader {...header('quantity', 'reviewFlow.common.col.quantity')} isDetail />
          <HoldingsSortHeader {...header('cost', 'holdingDay.view.col.cost')} isMinor />
          <HoldingsSortHeader {...header('marketValue', 'reviewFlow.holdingsStep.summary.marketValue')} />
          <HoldingsSortHeader {...header('pnl', 'holdingDay.pane.total')} />
          <HoldingsSortHeader {...header('todayPnl', 'holdingDay.pane.today')} />
          <th aria-hidden />
        </tr>
      </thead>
      <tbody>
        {sorted.map((own) => (
          <TableRow
            key={own.holding.id}
            held={own}
            nowMs={nowMs}
            closes={closes.get(own.holding.id)}
            onAction={onAction}
          />
        ))}
      </tbody>
    </table>
  )
}

interface TableRowProps {
  held: HeldInstrument
  nowMs: number
  closes: RawCloses | undefined
  onAction: HoldingActionHandler
}

const TableRow = memo(function TableRow({ held, nowMs, closes, onAction }: TableRowProps) {
  const { nameOf } = useInstrumentNames()
  const { stock, holding } = held
  const row = useHeldRow(held, nowMs, closes)
  const name = nameOf(stock)
  const percent = (value: number | null) => withRealMinus(formatSignedPercent(value))
  return (
    <tr>
      <td>
        <button type="button" className="holdings-table__name" onClick={() => onAction(holding.id, 'trades')}>
          {name}
        </button>
        <small>{holding.symbol}</small>
      </td>
      <td data-number data-detail>
        {formatHoldingNumber(row.quantity, sharedDecimals([row.quantity]))}
      </td>
      <td data-number data-minor>
        {formatHoldingNumber(row.cost, COST_DECIMALS)}
      </td>
      <td data-number>
        {formatHoldingNumber(row.marketValue)}
        <small>{formatInstrumentPrice(row.price, stock.market, stock.code)}</small>
      </td>
      <td data-number className={`hv-${valueTone(row.pnl)}`}>
        {formatSignedAmount(row.pnl)}
        <small>{percent(row.pnlPct)}</small>
      </td>
      <td data-number className={`hv-${valueTone(row.todayPnl)}`}>
        {formatSignedAmount(row.todayPnl)}
        <small className={`hv-${valueTone(row.todayPct)}`}>{percent(row.todayPct)}</small>
      </td>
      <td>
        <HoldingRowMenu name={name} holding={holding} onAction={(action) => onAction(holding.id, action)} />
      </td>
    </tr>
  )
})

interface HoldingsSortHeaderProps {
  id: SortKey
  label: string
  sort: Sort | null
  onSort: () => void
  align?: 'left' | 'right'
  isMinor?: boolean
  isDetail?: boolean
}

function HoldingsSortHeader({ id, label, sort, onSort, align = 'right', isMinor, isDetail }: HoldingsSortHeaderProps) {
  const dir = sort?.key === id ? sort.dir : undefined
  return (
    <th
      data-number={align === 'right' || undefined}
      data-minor={isMinor}
      data-detail={isDetail}
      aria-sort={dir === undefined ? 'none' : dir === 'desc' ? 'descending' : 'ascending'}
    >
      <Button size="xs" variant="ghost" onClick={onSort}>
        {label}
        {dir && (dir === 'desc' ? ' ↓' : ' ↑')}
      </Button>
    </th>
  )
}

/** All open holdings, of every currency, at the prices of this moment. */
function askHoldingsOf(holdings: readonly Holding[]): AskHolding[] {
  return heldInstrumentsOf(holdings).map((own) => {
    const { marketValue, todayPct, quantity, cost } = pricedRowOf(own, selectQuote(own.stock), Date.now(), undefined)
    const { currency, stock } = own
    const costBasis = decimalProduct(quantity, cost ?? 0)
    return { name: instrumentDisplayName(stock), currency, change: todayPct, marketValue, costBasis }
  })
}

/** What isn't known comes last in a falling order. */
function compareValues(a: string | number | null, b: string | number | null): number {
  if (typeof a === 'string' && typeof b === 'string') return a.localeCompare(b)
  return Number(a ?? -Infinity) - Number(b ?? -Infinity) || 0
}

/** The capital's currency first, and with it most people's holdings. */
function currenciesOf(holdings: readonly Holding[]): string[] {
  const currencies = [...new Set(holdings.map(holdingCurrency))].sort()
  return currencies.sort((a, b) => Number(b === CAPITAL_CURRENCY) - Number(a === CAPITAL_CURRENCY))
}
