/*
 * Shows one open branch: a bar with the way back, the choice of days and the export, then a header
 * with summary figures, then a table of its stocks. Everything is drawn from the seat state passed
 * in; the only state changed here is the watch list, which is kept in a shared store. Summary
 * figures and table cells go through the same small formatters, so a missing value looks alike in
 * both. The ranking view renders this one and also borrows its skeleton.
 */
import { ChartColumn, ChevronLeft, Download, Star } from 'lucide-react'
import type { ReactNode } from 'react'
import { formatPercentLabel, percentSign } from '#app/i18n/numbers/percent.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { Skeleton } from '#app/kit/status/placeholders/Skeleton.tsx'
import { EmptyState } from '#app/kit/status/states/EmptyState.tsx'
import { ErrorState } from '#app/kit/status/states/ErrorState.tsx'
import { listedShareOf, openListedShare } from '#features/rankings/listedShares.ts'
import { useInstrumentNames } from '#market-data/instruments/instrumentNames.ts'
import { readDragonMetric } from '#market-data/reference/dragon-tiger/dragonClient.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { formatFixed, MISSING_NUMBER, withRealMinus, type MaybeNumber } from '#packages/core/numbers/decimals.ts'
import type { DragonItem } from '#packages/core/wire/dragonTiger.ts'
import { formatDragonAmount, signedDragonAmount } from './dragonTexts.ts'
import { exportBranch } from './exportDragon.ts'
import { SeatName } from './SeatName.tsx'
import type { DragonBoardState } from './useDragonBoard.ts'
import { useSeatWatchStore } from './useSeatWatchStore.ts'

/** From here on, more of the stocks rose on the next day than fell. */
const GOOD_WIN_RATE = 0.5
/**
 * The number of placeholder lines, for the stocks of a branch as well as for the ranking.
 */
const SKELETON_ROWS = 6

interface BranchDetailViewProps {
  state: DragonBoardState['seat']
  windowSelect: ReactNode
  onBack: () => void
  onRetry: () => void
}

/** What a branch has bought and sold, and how those stocks did afterwards. */
export function BranchDetailView({ state, windowSelect, onBack, onRetry }: BranchDetailViewProps) {
  const { t } = useI18n()
  const { branch, days } = state
  // The assertion holds because the ranking view renders this component only while an entity is
  // set. Another caller has to keep to that.
  const { displayName: name } = state.entity!
  // A watched seat is known by its display name, the same text that toggleSeat gets and that the
  // rows of the ranking look up.
  const isWatched = useSeatWatchStore(({ seats }) => seats.includes(name))
  const toggleSeat = useSeatWatchStore((watch) => watch.toggleSeat)
  const text = (key: string, params: Record<string, string | number> = {}) =>
    t(`panelExtras.dragonBranch.${key}`, params)
  // Any of these may be missing. Missing counts are shown as 0, except the number of stocks, which
  // falls back to the number of listed items. A missing win rate is shown as missing, but counts
  // as 0 when deciding on the emphasis.
  const { totalNet, appearances, stockCount, newCount, repeatCount, samples, winRateT1, avgT1 } = branch.summary
  // Only the buying part is computed; the header shows the selling part as 1 minus it, so both are
  // missing together.
  const buyShare = buyShareOf(branch.summary['totalBuy'], branch.summary['totalSell'])
  const watchLabel = text(isWatched ? 'unwatch' : 'watch')
  // The label counts the same items that the export receives, and the button is disabled when
  // there are none.
  const exportLabel = text('exportTooltip', { count: branch.items.length })
  return (
    <>
      <div className="rankings-bar">
        <Button size="sm" variant="ghost" icon={<Icon icon={ChevronLeft} size="sm" />} onClick={onBack}>
          {text('backToRank')}
        </Button>
        <span className="rankings-bar__actions">
          {windowSelect}
          <IconButton
            size="sm"
            icon={<Icon icon={Download} />}
            aria-label={text('export')}
            title={exportLabel}
            disabled={branch.items.length === 0}
            onClick={() => exportBranch(name, days, branch.items, t)}
          />
        </span>
      </div>
      <div className="rankings-list" aria-busy={branch.loading}>
        <header className="branch">
          <h3>
            <SeatName name={name} />
          </h3>
          <IconButton
            size="sm"
            className={isWatched ? 'seat-star' : undefined}
            icon={<Icon icon={Star} size="sm" />}
            aria-label={watchLabel}
            aria-pressed={isWatched}
            title={watchLabel}
            onClick={() => toggleSeat(name)}
          />
          <p>
            {[
              text('windowDays', { days }),
              text('detailListings', { count: appearances ?? 0 }),
              text('detailStocks', { count: stockCount ?? branch.items.length }),
            ].join(' · ')}
          </p>
          <dl aria-label={text('portraitAria')}>
            <Figure label={text('totalNetLabel')}>
              <span data-sign={Math.sign(totalNet ?? 0)}>{signedDragonAmount(totalNet)}</span>
            </Figure>
            <Figure label={text('buySellLabel')}>
              {shareText(buyShare)} / {shareText(buyShare === undefined ? undefined : 1 - buyShare)}
            </Figure>
            <Figure label={text('newRepeatLabel')}>
              {newCount ?? 0}/{repeatCount ?? 0}
            </Figure>
            <Figure label={text('winRateT1Label')} hint={text('samplesLabel', { samples: samples ?? 0 })}>
              <span data-strong={(winRateT1 ?? 0) >= GOOD_WIN_RATE || undefined}>{shareText(winRateT1)}</span>
            </Figure>
            <Figure label={text('avgNextDayLabel')}>
              <SignedPercent value={avgT1} />
            </Figure>
          </dl>
        </header>
        <BranchStocks branch={branch} onRetry={onRetry} />
      </div>
    </>
  )
}

/**
 * Chooses between skeleton, error, empty notice and table. The order matters: the empty notice may
 * only be reached once loading is over, or it would flash up before the first rows arrive.
 */
function BranchStocks({ branch, onRetry }: { branch: DragonBoardState['seat']['branch']; onRetry: () => void }) {
  const { t } = useI18n()
  const text = (key: string) => t(`panelExtras.dragonBranch.${key}`)
  // Rows that are already there stay visible during a reload; the list around them is then only
  // marked as busy.
  if (branch.loading && branch.items.length === 0) return <BranchSkeleton />
  // An error takes the place of the rows even if some are still held.
  if (branch.error !== null) {
    return <ErrorState message={text('dataLoadFailed')} detail={branch.error} onRetry={onRetry} />
  }
  if (branch.items.length === 0) {
    return (
      <EmptyState
        icon={<Icon icon={ChartColumn} size="lg" />}
        title={text('noRecentData')}
        description={text('noRecentDataDesc')}
      />
    )
  }
  // Each column carries two values, one above the other. The pairs must keep the order of the
  // cells in StockRow, since nothing else ties a heading to its value. The first key of a pair
  // also serves as the React key, so it has to be unique among the columns.
  const heads = [
    ['colStocks', 'colAppearances'],
    ['colTotalBuy', 'colTotalSell'],
    ['colTotalNet', 'colNextDay'],
    ['colWinRate', 'colLastOnList'],
  ]
  return (
    <table className="branch-stocks">
      <thead>
        <tr>
          {heads.map((lines) => (
            <th key={lines[0]} scope="col">
              {lines.map((key) => (
                <span key={key}>{text(key)}</span>
              ))}
            </th>
          ))}
        </tr>
      </thead>
      <tbody>
        {branch.items.map((item) => (
          <StockRow key={item.entryId} item={item} />
        ))}
      </tbody>
    </table>
  )
}

/**
 * One stock with two lines per cell, in the order of the table's headings. The last date is cut to
 * its final five characters, so 2026-03-03 would read 03-03. A missing net amount gets the sign 0
 * for its styling.
 */
function StockRow({ item }: { item: DragonItem }) {
  const { t } = useI18n()
  const { symbol = '', displayName } = item.subject
  // The name is looked up from the symbol and the display name that came with the item; the symbol
  // itself stays readable as the button's tooltip.
  const name = useInstrumentNames().nameOf(listedShareOf(symbol, displayName))
  const metric = (key: string) => readDragonMetric(item, key)
  return (
    <tr>
      <th scope="row">
        <button type="button" title={symbol} onClick={() => openListedShare(symbol)}>
          {name}
        </button>
        <span>{t('panelExtras.dragonBranch.times', { count: metric('appearances') ?? 0 })}</span>
      </th>
      <td>
        <span>{formatDragonAmount(metric('totalBuy'))}</span>
        <span>{formatDragonAmount(metric('totalSell'))}</span>
      </td>
      <td>
        <span data-sign={Math.sign(metric('totalNet') ?? 0)}>{signedDragonAmount(metric('totalNet'))}</span>
        <SignedPercent value={metric('nextDayPct')} />
      </td>
      <td>
        <span>{shareText(metric('winRateT1'))}</span>
        <span>{String(item.metrics['lastTradeDate'] ?? MISSING_NUMBER).slice(-5)}</span>
      </td>
    </tr>
  )
}

/**
 * A term with its value for the header's description list. Without a hint the title attribute is
 * left off.
 */
function Figure({ label, hint, children }: { label: string; hint?: string; children: ReactNode }) {
  return (
    <div title={hint}>
      <dt>{label}</dt>
      <dd>{children}</dd>
    </div>
  )
}

/**
 * The sign attribute is taken from the raw value and the text is formatted separately, so styling
 * never depends on parsing the label.
 */
function SignedPercent({ value }: { value: MaybeNumber }) {
  return <span data-sign={percentSign(value)}>{withRealMinus(formatPercentLabel(value))}</span>
}

/** For a part from 0 to 1. */
function shareText(share: MaybeNumber): string {
  // Rounds to whole percent: 0.62 gives 62%. Anything that is not a finite number gives the
  // missing mark, not 0%, which would read as a real result.
  return isFiniteNumber(share) ? `${formatFixed(100 * share, 0)}%` : MISSING_NUMBER
}

/**
 * The part of the turnover that was bought: 30 bought and 10 sold give 30 / 40 = 0.75. If either
 * amount is missing, or the sum is not above zero, there is no share to speak of, and the result
 * is undefined instead of a division by zero.
 */
export function buyShareOf(bought: MaybeNumber, sold: MaybeNumber): number | undefined {
  if (!isFiniteNumber(bought) || !isFiniteNumber(sold) || bought + sold <= 0) return undefined
  return bought / (bought + sold)
}

/**
 * Exported because the ranking shows the same placeholder while it loads.
 */
export function BranchSkeleton() {
  const { t } = useI18n()
  return (
    <Skeleton
      className="rankings-skeleton"
      lines={SKELETON_ROWS}
      gap={14}
      height={10}
      label={t('panelExtras.dragonBranch.loading')}
    />
  )
}
