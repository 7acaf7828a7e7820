/*
 * Shows the known traders in a table, with bars for what each sold and bought, and below it the
 * deals of the chosen one. The parent owns the data and the choice: a click reports a name, or
 * nothing to clear it, and the result comes back through `state`. The trader list and the deals
 * have separate loading and error fields, so one can wait or fail while the other stays on screen.
 * Both retry through the same refresh.
 */
import { Search } from 'lucide-react'
import { useId } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { CloseIcon, Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { InlineNotice } from '#app/kit/status/InlineNotice.tsx'
import { Skeleton } from '#app/kit/status/placeholders/Skeleton.tsx'
import { EmptyState } from '#app/kit/status/states/EmptyState.tsx'
import { ErrorState } from '#app/kit/status/states/ErrorState.tsx'
import { listedShareOf, openListedShare } from '#features/rankings/listedShares.ts'
import { useInstrumentNames } from '#market-data/instruments/instrumentNames.ts'
import { formatDragonAmount, signedDragonAmount } from './dragonTexts.ts'
import type { HotMoneyDeal, HotMoneyTrader, HotMoneyViewModel } from './hotMoney.ts'

const SKELETON_ROWS = 8

interface HotMoneyRadarViewProps {
  state: HotMoneyViewModel
  /** Takes the trader's name, or nothing to clear the choice. */
  onSelectHm: (name?: string) => void
  onRefresh: () => void
}

/** The traders who are known by name, and what the chosen one has traded lately. */
export function HotMoneyRadarView({ state, onSelectHm, onRefresh }: HotMoneyRadarViewProps) {
  const { t } = useI18n()
  const { traders, selectedTrader, partialReason } = state
  // The blocks in the list are tested one by one and not as a chain, so an error can stand above
  // traders that are already there. The skeleton needs an empty list. The empty state also waits
  // for the end of loading and for no error, or it would deny traders that are still to come.
  return (
    <>
      <div className="rankings-bar">
        <span>{state.tradeDate}</span>
        <span className="rankings-bar__actions">
          {t('panelExtras.dragonRadar.traderCount', { count: traders.length })}
        </span>
      </div>
      {partialReason && <InlineNotice className="rankings-notice">{partialReason}</InlineNotice>}
      <div className="rankings-list" aria-busy={state.loading}>
        {state.error !== null && (
          <ErrorState message={t('panelExtras.dragonBoard.loadFailed')} detail={state.error} onRetry={onRefresh} />
        )}
        {state.loading && traders.length === 0 && <HotMoneySkeleton />}
        {!state.loading && state.error === null && traders.length === 0 && (
          <EmptyState icon={<Icon icon={Search} size="lg" />} title={t('panelExtras.dragonRadar.empty')} />
        )}
        {traders.length > 0 && <Traders traders={traders} selected={selectedTrader} onSelectHm={onSelectHm} />}
        {selectedTrader !== null && <TraderDeals state={state} onClose={() => onSelectHm()} onRetry={onRefresh} />}
      </div>
    </>
  )
}

interface TradersProps {
  traders: readonly HotMoneyTrader[]
  /**
   * Null while no trader is chosen; no row is marked then.
   */
  selected: string | null
  onSelectHm: (name?: string) => void
}

/** All bars have one scale, so that the traders can be compared. */
function Traders({ traders, selected, onSelectHm }: TradersProps) {
  const { t } = useI18n()
  // The largest single sum, bought or sold, among all traders. The floor of 1 keeps the division
  // below defined when the list is empty or holds only zeros.
  const scale = Math.max(1, ...traders.flatMap(({ buyAmount, sellAmount }) => [buyAmount, sellAmount]))
  // A bar gets at most half of the cell, since the sold and the bought bar share it. With a scale
  // of 80, a sum of 80 gives 50% and a sum of 40 gives 25%.
  const widthOf = (amount: number) => ({ width: `${(50 * amount) / scale}%` })
  // The cell with the bars spans the two columns headed sold and bought, so the sold bar must come
  // first to match them. The button works as a toggle: pressed on the chosen trader, it passes
  // undefined and so clears the choice. `data-selected` is undefined rather than false, which
  // leaves the attribute out on the other rows.
  return (
    <table className="traders">
      <thead>
        <tr>
          <th scope="col">{t('panelExtras.dragonRadar.colTrader')}</th>
          <th scope="col">{t('panelExtras.dragonRadar.colSold')}</th>
          <th scope="col">{t('panelExtras.dragonRadar.colBought')}</th>
          <th scope="col">{t('panelExtras.dragonRadar.colNet')}</th>
        </tr>
      </thead>
      <tbody>
        {traders.map(({ hmName, stockCount, buyAmount, sellAmount, netAmount }) => (
          <tr key={hmName} data-selected={hmName === selected || undefined}>
            <th scope="row">
              <button
                type="button"
                aria-pressed={hmName === selected}
                onClick={() => onSelectHm(hmName === selected ? undefined : hmName)}
              >
                <span lang="zh-CN">{hmName}</span> <small>{stockCount}</small>
              </button>
            </th>
            <td colSpan={2} title={`${formatDragonAmount(sellAmount)} / ${formatDragonAmount(buyAmount)}`}>
              <i data-sign="-1" style={widthOf(sellAmount)} />
              <i data-sign="1" style={widthOf(buyAmount)} />
            </td>
            <td data-sign={Math.sign(netAmount)}>{signedDragonAmount(netAmount)}</td>
          </tr>
        ))}
      </tbody>
    </table>
  )
}

interface TraderDealsProps {
  state: HotMoneyViewModel
  onClose: () => void
  /**
   * The view passes its own refresh here, the same one that the trader list retries with.
   */
  onRetry: () => void
}

function TraderDeals({ state, onClose, onRetry }: TraderDealsProps) {
  const { t } = useI18n()
  // An id that is unique on the page ties the section's label to its heading, even if the view is
  // mounted more than once.
  const headingId = useId()
  const { selectedTrader, selectedTraderDetails: deals, detailLoading, detailError } = state
  // The year is written out only when the deals span more than one. Deals on both sides of a New
  // Year put two years into the set, so each row shows its full date. Within one year the set has
  // one member, and the rows drop the year but keep it in the cell's title.
  const showYear = new Set(deals.map(({ tradeDate }) => tradeDate.slice(0, 4))).size > 1
  // An error can stand above deals that are already there, while the skeleton and the note need an
  // empty list. The note also waits until loading has ended without an error. A row's key joins
  // day and stock, so the deals may hold a stock only once for each day.
  return (
    <section className="trader-deals" aria-labelledby={headingId}>
      <h3 id={headingId}>
        <span lang="zh-CN">{selectedTrader}</span> <small>{t('panelExtras.dragonRadar.lastDays', { days: 30 })}</small>
        <IconButton
          size="xs"
          icon={<CloseIcon size="sm" />}
          aria-label={t('panelExtras.dragonRadar.clear')}
          onClick={onClose}
        />
      </h3>
      {detailError !== null && <ErrorState message={detailError} onRetry={onRetry} />}
      {detailLoading && deals.length === 0 && <HotMoneySkeleton />}
      {deals.length > 0 && (
        <table className="deals">
          <thead>
            <tr>
              <th scope="col">{t('panelExtras.dragonRadar.colDate')}</th>
              <th scope="col">{t('panelExtras.dragonRadar.colStock')}</th>
              <th scope="col">{t('panelExtras.dragonRadar.colBuy')}</th>
              <th scope="col">{t('panelExtras.dragonRadar.colSell')}</th>
              <th scope="col">{t('panelExtras.dragonRadar.colNetBuy')}</th>
            </tr>
          </thead>
          <tbody>
            {deals.map((deal) => (
              <HotMoneyRow key={`${deal.tradeDate} ${deal.tsCode}`} deal={deal} showYear={showYear} />
            ))}
          </tbody>
        </table>
      )}
      {!detailLoading && detailError === null && deals.length === 0 && (
        <p className="rankings-note">{t('panelExtras.dragonRadar.noDeals')}</p>
      )}
    </section>
  )
}

function HotMoneyRow({ deal, showYear }: { deal: HotMoneyDeal; showYear: boolean }) {
  const { t } = useI18n()
  const { tradeDate, tsCode, tsName, buyAmount, sellAmount, netAmount } = deal
  // The cell and its tooltip show the name that this lookup gives, not `tsName` as it came. The
  // click goes by `tsCode`, so the wording of the name has no effect on what opens.
  const name = useInstrumentNames().nameOf(listedShareOf(tsCode, tsName))
  return (
    <tr>
      <td title={tradeDate}>{showYear ? tradeDate : tradeDate.slice(5)}</td>
      <th scope="row">
        <button
          type="button"
          title={t('panelExtras.dragonRadar.jumpTo', { name })}
          onClick={() => openListedShare(tsCode)}
        >
          {name}
        </button>
      </th>
      <td>{formatDragonAmount(buyAmount)}</td>
      <td>{formatDragonAmount(sellAmount)}</td>
      <td data-sign={Math.sign(netAmount)}>{signedDragonAmount(netAmount)}</td>
    </tr>
  )
}

/**
 * The trader list and the deals both use it, so the two waits look alike.
 */
function HotMoneySkeleton() {
  return <Skeleton className="rankings-skeleton" lines={SKELETON_ROWS} gap={14} height={10} />
}
