/*
 * Draws one listing as a card: its name and figures, the buyers' share with its signals, and
 * either a short preview or the full table of seats. The card has no state of its own. Whether it
 * is open or loading comes in through props, and clicks go back as a stock code or a seat name.
 * Both forms split `entry.insts` with `splitSeats`, so they agree on who is a buyer. The name, the
 * tag and the ask button are exported because the compact table uses them too.
 */
import { ChevronDown, ChevronUp, Star } from 'lucide-react'
import { memo, type ReactNode } from 'react'
import { AskAiButton } from '#agent/asking/entry/AskAiButton.tsx'
import type { Translate } from '#app/i18n/i18n.ts'
import { formatPercentLabel, percentSign } from '#app/i18n/numbers/percent.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Badge } from '#app/kit/button/Badge.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { Skeleton } from '#app/kit/status/placeholders/Skeleton.tsx'
import { listedShareOf } from '#features/rankings/listedShares.ts'
import { useInstrumentNames } from '#market-data/instruments/instrumentNames.ts'
import { dragonSeatCategory, isAnonymousSeat, type DragonSeatCategory } from '#packages/core/markets/dragonSeats.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { formatFixed, MISSING_NUMBER, withRealMinus } from '#packages/core/numbers/decimals.ts'
import type { DragonSeatRow } from '#packages/core/wire/dragonTiger.ts'
import { askAboutSeat } from './askAboutDragon.ts'
import { dailyRowTag, type DailyEntryView } from './dailyEntries.ts'
import { computeDragonSignals, STRONG_TOP1 } from './dragonSignals.ts'
import { buyShareOf, formatDragonAmount, seatText, signedDragonAmount, splitSeats } from './dragonTexts.ts'
import { isThreeDayReason } from './listingReasons.ts'
import { SeatName } from './SeatName.tsx'
import { useSeatWatchStore } from './useSeatWatchStore.ts'

/** How many buyers, and how many sellers, a closed card names. */
const PREVIEWED_SEATS = 2
/** Smaller sums are not worth their room. In yuan. */
const LEAST_SHOWN_NET = 1

/**
 * The values are translation keys, not texts. A category that is absent here gets no label in the
 * seat table.
 */
const CATEGORY_TAGS: Partial<Record<DragonSeatCategory, string>> = {
  'core-inst': 'panelExtras.dragonDaily.seatCatCore',
  inst: 'panelExtras.dragonDaily.seatCatInst',
  quant: 'panelExtras.dragonDaily.seatCatQuant',
}

/**
 * Looked up by the tag's `kind`. A kind that is not listed gets the neutral tone, so a new one is
 * still drawn.
 */
const TAG_TONES: Record<string, 'up' | 'down'> = {
  'limit-up-first': 'up',
  'limit-up-consec': 'up',
  rise: 'up',
  trend: 'up',
  'limit-down': 'down',
  drop: 'down',
  'trend-down': 'down',
}

/** What cards and rows of the table are given alike. */
export interface ListingProps {
  entry: DailyEntryView
  isWatchlist: boolean
  /** Its question is being prepared. */
  isAskBusy: boolean
  onSelectStock: (tsCode: string) => void
  onAskStock: (entry: DailyEntryView) => void
}

interface DailyEntryCardProps extends ListingProps {
  isExpanded: boolean
  /**
   * Matters only while the card is open; a closed one keeps its preview during loading.
   */
  isDetailLoading: boolean
  onToggleExpand: (tsCode: string) => void
  /**
   * Gets the seat's `exalter`, also where a trader's name is shown in its place.
   */
  onOpenSeat: (seatName: string) => void
}

/** How much was bought, why the stock is listed, and who did it. */
export const DailyEntryCard = memo(function DailyEntryCard(props: DailyEntryCardProps) {
  const { entry, isExpanded, isDetailLoading, onToggleExpand, onOpenSeat } = props
  const { t } = useI18n()
  const { list } = entry
  const toggleText = t(`panelExtras.dragonDaily.${isExpanded ? 'collapseSeats' : 'expandAllSeats'}`)
  // One of three parts ends the card: the preview when closed, the skeleton when open and loading,
  // or the seat table when open and loaded. A net sum of 0 is marked as a gain, the same as in the
  // compact row.
  return (
    <article className="listing" data-expanded={isExpanded || undefined}>
      <ListingName {...props} />
      <span data-sign={percentSign(list.pctChange)}>{withRealMinus(formatPercentLabel(list.pctChange))}</span>
      <b data-sign={list.netAmount < 0 ? -1 : 1}>{signedDragonAmount(list.netAmount)}</b>
      <div className="listing__facts">
        <span>{list.tsCode}</span>
        <ListingTag entry={entry} />
        <span className="listing__actions">
          <AskStock {...props} />
          {isThreeDayReason(list.reason) && <span>{t('panelExtras.dragonDaily.netCaliber3d')}</span>}
          <IconButton
            size="xs"
            icon={<Icon icon={isExpanded ? ChevronUp : ChevronDown} size="sm" />}
            aria-label={toggleText}
            aria-expanded={isExpanded}
            title={toggleText}
            onClick={() => onToggleExpand(list.tsCode)}
          />
        </span>
      </div>
      <BuyShare entry={entry} />
      {isExpanded && isDetailLoading && <Skeleton className="listing__wide" lines={5} />}
      {isExpanded && !isDetailLoading && <ExpandedSeatTable entry={entry} onOpenSeat={onOpenSeat} />}
      {!isExpanded && <SeatPreview entry={entry} onOpenSeat={onOpenSeat} />}
    </article>
  )
})

export function ListingName({ entry: { list }, isWatchlist, onSelectStock }: ListingProps) {
  const { t } = useI18n()
  const name = useInstrumentNames().nameOf(listedShareOf(list.tsCode, list.name))
  return (
    <button
      type="button"
      className="listing__name"
      title={t('panelExtras.dragonDaily.viewChartTooltip', { name })}
      onClick={() => onSelectStock(list.tsCode)}
    >
      {isWatchlist && <i role="img" aria-label={t('panelExtras.dragonDaily.watchlistDotAria')} />}
      {name}
    </button>
  )
}

export function AskStock({ entry, isAskBusy, onAskStock }: ListingProps) {
  const { nameOf } = useInstrumentNames()
  const { list } = entry
  // A listing whose reason is blank or only spaces offers no question. This return must stay below
  // the hook, which has to run on each render.
  if (!list.reason.trim()) return null
  return (
    <AskAiButton
      mark
      className="rankings-ask"
      scene="dragon.stock"
      target={nameOf(listedShareOf(list.tsCode, list.name))}
      disabled={isAskBusy}
      onAsk={() => onAskStock(entry)}
    />
  )
}

export function ListingTag({ entry }: { entry: DailyEntryView }) {
  const { t } = useI18n()
  const tag = dailyRowTag(entry, t)
  if (!tag) return null
  return (
    <span title={tag.tooltip}>
      <Badge tone={TAG_TONES[tag.kind] ?? 'neutral'}>{tag.label}</Badge>
    </span>
  )
}

/** The buyers' part of what the listed seats traded, with what stands out among them. */
function BuyShare({ entry }: { entry: DailyEntryView }) {
  const { t } = useI18n()
  // The share is a fraction, or undefined if there is none to show. At 0.64 the text gets 64 and
  // the two parts of the bar are 64% and 36% wide. Undefined gives the missing mark, another
  // tooltip and an empty bar.
  const share = buyShareOf(entry)
  // The bar is hidden from screen readers, since the text above it carries the same figure.
  return (
    <div className="listing__wide">
      <p className="listing__signals" aria-label={t('panelExtras.dragonDaily.coreSignalsAria')}>
        <span title={t(`panelExtras.dragonDaily.${share === undefined ? 'buyRatioUnavailable' : 'buyRatioTooltip'}`)}>
          {t('panelExtras.dragonDaily.buyRatio', {
            percent: share === undefined ? MISSING_NUMBER : formatFixed(100 * share, 0),
          })}
        </span>
        {signalsOf(entry, t)}
      </p>
      <div className="listing__bar" aria-hidden>
        {share !== undefined && (
          <>
            <i data-sign="1" style={{ width: `${formatFixed(100 * share, 1)}%` }} />
            <i data-sign="-1" style={{ width: `${formatFixed(100 * (1 - share), 1)}%` }} />
          </>
        )}
      </div>
    </div>
  )
}

/**
 * Collects the badges in a fixed order: institutions, quant seats, the top share, offsetting
 * seats. Each is added only when it has something to tell, so the result can be empty.
 */
function signalsOf(entry: DailyEntryView, t: Translate): ReactNode[] {
  const { instNet, instSeatNet, instCount, coreInstCount, quantCount, top1Ratio, offset } = computeDragonSignals(entry)
  const text = (name: string, params: Record<string, string | number> = {}) =>
    t(`panelExtras.dragonDaily.${name}`, params)
  // The name is also the React key, so one name may be pushed only once for a listing.
  // `data-strong` is undefined and not false, because React writes false into a data attribute as
  // text, and a style that tests for the attribute would then match.
  const signal = (name: string, label: string, title?: string, sign?: number, isStrong = false) => (
    <span key={name} title={title} data-sign={sign} data-strong={isStrong || undefined}>
      {label}
    </span>
  )
  const signals: ReactNode[] = []
  // Core institutions take the place of the plain institution badge below, so the two do not
  // appear together. Their net sum may be null although seats were counted; the badge then shows
  // the count alone, without tooltip or sign.
  if (coreInstCount > 0) {
    // The fallback to 0 only keeps the calculation going. For null the title below is undefined,
    // so neither this amount nor the direction reaches the screen.
    const amount = formatDragonAmount(Math.abs(instSeatNet ?? 0))
    const direction = text((instSeatNet ?? 0) >= 0 ? 'netBuyShort' : 'netSellShort')
    const title =
      instSeatNet === null ? undefined : text('coreInstTooltip', { count: coreInstCount, direction, amount })
    const sign = instSeatNet === null ? undefined : instSeatNet > 0 ? 1 : -1
    signals.push(signal('core', text('coreInstBadge', { count: coreInstCount }), title, sign))
  } else if (instCount > 0 && instNet !== null) {
    // Reached only without core seats and with a known net sum. The tooltip gives size and
    // direction apart, so the amount loses its sign, while the label keeps it. For -300 the
    // tooltip gets the amount of 300 with the word for selling, and the badge carries the sign -1.
    const amount = formatDragonAmount(Math.abs(instNet))
    const direction = text(instNet >= 0 ? 'buyShort' : 'sellShort')
    const title = text('instSeatsTooltip', { count: instCount, direction, amount })
    const label = text('instNetBadge', { amount: signedDragonAmount(instNet) })
    signals.push(signal('inst', label, title, Math.sign(instNet)))
  }
  if (quantCount > 0) {
    const title = text('quantSeatsTooltip', { count: quantCount })
    signals.push(signal('quant', text('quantBadge', { count: quantCount }), title))
  }
  // A ratio of 0 gets no badge, though the compact row does show it as 0%. At 0.3 the label gets
  // 30. The sign is passed as undefined because a share has no direction, and a ratio of exactly
  // `STRONG_TOP1` already counts as strong.
  if (top1Ratio !== null && top1Ratio > 0) {
    const label = text('top1RatioBadge', { percent: formatFixed(100 * top1Ratio, 0) })
    signals.push(signal('top1', label, text('top1RatioTooltip'), undefined, top1Ratio >= STRONG_TOP1))
  }
  // The badge shows only how many seats there are. The sum goes into the tooltip, which the
  // compact row does without.
  const { seats, offsetAmount } = offset
  if (seats.length > 0) {
    const title = text('offsetTooltip', { count: seats.length, amount: formatDragonAmount(offsetAmount) })
    signals.push(signal('offset', text('offsetBadge', { count: seats.length }), title))
  }
  return signals
}

interface SeatsProps {
  entry: DailyEntryView
  onOpenSeat: (seatName: string) => void
}

function SeatPreview({ entry: { insts, seatCounts }, onOpenSeat }: SeatsProps) {
  const { t } = useI18n()
  if (insts.length === 0) return <p className="listing__wide">{t('panelExtras.dragonDaily.seatEmpty')}</p>
  const { buyers, sellers } = splitSeats(insts)
  // When the entry brings no counts, the seats at hand are counted and one reason is assumed,
  // which selects the plain tooltip. With 5 buyers and 4 sellers it gets a total of 9. Counts over
  // more than one reason select the other text, which also receives the number of reasons.
  const counts = seatCounts ?? { buy: buyers.length, sell: sellers.length, reasons: 1 }
  const title = t(
    `panelExtras.dragonDaily.${counts.reasons > 1 ? 'seatCountMultiReasonTooltip' : 'seatCountTooltip'}`,
    {
      total: counts.buy + counts.sell,
      buys: counts.buy,
      sells: counts.sell,
      reasons: counts.reasons,
    },
  )
  // Names the first seats of each side, so the order that `splitSeats` returns decides who is
  // seen. The place serves as key, which does not depend on seat names being unique.
  const chipsOf = (seats: readonly DragonSeatRow[]) =>
    seats.slice(0, PREVIEWED_SEATS).map((seat, place) => <SeatChip key={place} seat={seat} onOpenSeat={onOpenSeat} />)
  return (
    <div className="listing__seats listing__wide" title={title}>
      <div>{chipsOf(buyers)}</div>
      <div>{chipsOf(sellers)}</div>
    </div>
  )
}

interface SeatChipProps {
  seat: DragonSeatRow
  onOpenSeat: (seatName: string) => void
}

function SeatChip({ seat, onOpenSeat }: SeatChipProps) {
  // `exalter` is passed on even when the chip shows a trader's name, because the board's seat
  // directory and the watched seats both go by it.
  const { exalter, netBuy } = seat
  // A net sum between -1 and 1 yuan is left out and only the name remains. The same happens if it
  // is not a number, since the comparison is then false.
  return (
    <button type="button" className="seat-chip" onClick={() => onOpenSeat(exalter)}>
      <WatchStar seatName={exalter} />
      <SeatOf seat={seat} />
      {Math.abs(netBuy) >= LEAST_SHOWN_NET && <b data-sign={Math.sign(netBuy)}>{signedDragonAmount(netBuy)}</b>}
    </button>
  )
}

function SeatOf({ seat: { exalter, subject } }: { seat: DragonSeatRow }) {
  const { t } = useI18n()
  // Only a hot-money subject supplies a trader's name. For any other type it is undefined, and
  // `SeatName` has just the exchange's name to go by.
  return (
    <SeatName
      name={exalter}
      trader={subject.entityType === 'hot_money' ? subject.displayName : undefined}
      titleOf={(name) => t('panelExtras.dragonDaily.seatRecentNamedTooltip', { name })}
    />
  )
}

function WatchStar({ seatName }: { seatName: string }) {
  // Asks the store for one yes or no and not for the list, so a change to other seats leaves the
  // selected value as it was.
  const isWatched = useSeatWatchStore(({ seats }) => seats.includes(seatName))
  return isWatched && <Icon icon={Star} size="sm" className="seat-star" />
}

/** All seats of a listing, the buyers above the sellers. */
function ExpandedSeatTable({ entry: { insts, list }, onOpenSeat }: SeatsProps) {
  const { t } = useI18n()
  const { buyers, sellers } = splitSeats(insts)
  // The size of the net sum as a part of `list.amount`, without its sign: -25 of 1000 gives 2.5%.
  // An amount of 0 or less gives the missing mark and avoids a division by zero, and so does a net
  // sum that is not finite.
  const ratioOf = (net: number) =>
    list.amount > 0 && isFiniteNumber(net) ? `${formatFixed((100 * Math.abs(net)) / list.amount, 1)}%` : MISSING_NUMBER
  // Each side becomes a table body of its own, so buyers and sellers stay two groups. An empty
  // side is left out by the caller.
  const rowsOf = (seats: readonly DragonSeatRow[]) => (
    <tbody>
      {seats.map((seat, place) => {
        const { exalter, buy, sell, netBuy } = seat
        // The category is worked out from the exchange's name alone, not from `subject`. Undefined
        // means that no label is drawn.
        const tagKey = CATEGORY_TAGS[dragonSeatCategory(exalter)]
        // The ask button stands beside the seat's button and not inside it, because HTML forbids
        // interactive content within a button. Anonymous seats go without it. For a net sum that
        // is not a number `Math.sign` gives NaN, which `|| 0` turns into 0, so the attribute is
        // -1, 0 or 1.
        return (
          <tr key={place}>
            <th scope="row">
              <button type="button" onClick={() => onOpenSeat(exalter)}>
                <WatchStar seatName={exalter} />
                <SeatOf seat={seat} />
                {tagKey && <small>{t(tagKey)}</small>}
              </button>
              {!isAnonymousSeat(exalter) && (
                <AskAiButton
                  mark
                  className="rankings-ask rankings-ask--seat"
                  scene="dragon.seat"
                  target={seatText(seat, t)}
                  onAsk={() => askAboutSeat(exalter, list.tradeDate, t)}
                />
              )}
            </th>
            <td>{formatDragonAmount(buy)}</td>
            <td>{formatDragonAmount(sell)}</td>
            <td data-sign={Math.sign(netBuy) || 0}>{netBuy === 0 ? '0' : signedDragonAmount(netBuy)}</td>
            <td>{ratioOf(netBuy)}</td>
          </tr>
        )
      })}
    </tbody>
  )
  // The row for a listing without seats spans all five columns, so its `colSpan` must follow any
  // change to the headings. Buyers and sellers are both empty in that case, and only that row is
  // drawn.
  return (
    <table className="seat-table listing__wide">
      <thead>
        <tr>
          <th scope="col">{t('panelExtras.dragonDaily.colSeat')}</th>
          <th scope="col">{t('panelExtras.dragonDaily.colBuy')}</th>
          <th scope="col">{t('panelExtras.dragonDaily.colSell')}</th>
          <th scope="col">{t('panelExtras.dragonDaily.colNetBuy')}</th>
          <th scope="col" title={t('panelExtras.dragonDaily.colRatioTooltip')}>
            {t('panelExtras.dragonDaily.colRatio')}
          </th>
        </tr>
      </thead>
      {insts.length === 0 && (
        <tbody>
          <tr>
            <td colSpan={5}>{t('panelExtras.dragonDaily.seatDetailEmpty')}</td>
          </tr>
        </tbody>
      )}
      {buyers.length > 0 && rowsOf(buyers)}
      {sellers.length > 0 && rowsOf(sellers)}
    </table>
  )
}
