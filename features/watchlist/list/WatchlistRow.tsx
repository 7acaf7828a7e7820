/*
 * Draws one stock of the watchlist, with its name, marks, price and change. The outer element
 * takes the list's attributes and the press handling, while the content can be used without them.
 * The content passes the quote's props on to the cells, which subscribe to the price themselves,
 * so that the name and marks need not render with it. Content and cells each ask the store whether
 * the stock is being replayed, and then hide the resonance badge and the price.
 */
import { Clock, Lock, Pin } from 'lucide-react'
import { useEffect, useRef, type ComponentProps, type PointerEvent } from 'react'
import { writtenCodeText } from '#packages/core/instruments/coinVenues.ts'
import { MISSING_NUMBER, withRealMinus } from '#packages/core/numbers/decimals.ts'
import { formatInstrumentPrice } from '#app/i18n/numbers/formatInstrumentPrice.ts'
import { formatPercentLabel, percentSign } from '#app/i18n/numbers/percent.ts'
import { formatDate, formatShortDateTime } from '#app/i18n/time/dateTexts.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon } from '#app/kit/button/Icon.tsx'
import { Skeleton } from '#app/kit/status/placeholders/Skeleton.tsx'
import { usePriceFlash } from '#app/kit/touch/usePriceFlash.ts'
import { quoteStaleness } from '#features/watchlist/quotes/quoteStaleness.ts'
import { useWatchlistRowQuote } from '#features/watchlist/quotes/rowQuotes.ts'
import type { ResonanceTag } from '#features/watchlist/resonance/queryResonanceBatch.ts'
import { ResonanceBadge } from '#features/watchlist/resonance/WatchlistResonanceBar.tsx'
import { useInstrumentNames } from '#market-data/instruments/instrumentNames.ts'
import type { Point } from '#packages/core/math/Point.ts'
import { Timer } from '#packages/core/lifetime/Timer.ts'
import type { WatchlistGroup } from '#state/watchlist/watchlistItems.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { hiddenReasonKey, isReplayed } from '#state/workspace/replay/replaySlice.ts'
import type { StockItem } from './marketSections.ts'

const LONG_PRESS_MS = 500

interface QuoteCellsProps {
  item: StockItem
  quoteClockMs: number
  /** The first poll is still under way. */
  quotesPending: boolean
}

/**
 * An undefined group, resonance or time of adding simply leaves its mark or text out.
 */
export interface RowFacts extends QuoteCellsProps {
  isPinned: boolean
  addedAtMs: number | undefined
  group: WatchlistGroup | undefined
  resonance: ResonanceTag | undefined
}

/**
 * A div has an onSelect of its own, for selected text, so that one is omitted to make room for the
 * row's.
 */
interface WatchlistRowProps extends RowFacts, Omit<ComponentProps<'div'>, 'onSelect'> {
  isActive: boolean
  onSelect: () => void
  onOpenMenu: (screenPoint: Point) => void
}

export function WatchlistRow({
  item,
  quoteClockMs,
  quotesPending,
  isActive,
  isPinned,
  addedAtMs,
  group,
  resonance,
  onSelect,
  onOpenMenu,
  ...row
}: WatchlistRowProps) {
  // Whatever is not named above ends up on the div, so a new fact must be named there and here.
  // The press handlers are spread after the list's attributes and replace handlers of the same
  // name.
  const facts = { item, quoteClockMs, quotesPending, isPinned, addedAtMs, group, resonance }
  return (
    <div {...row} {...usePress(onSelect, onOpenMenu)} className="watchlist-row" role="listitem" aria-current={isActive}>
      <RowContent {...facts} />
    </div>
  )
}

/** What a row shows, on the desktop and on a phone. */
export function RowContent({ isPinned, addedAtMs, group, resonance, ...quote }: RowFacts) {
  const { t } = useI18n()
  const { nameOf } = useInstrumentNames()
  const { stock } = quote.item
  const isInReplay = useAppStore((state) => isReplayed(state, stock))
  // A stock without a name of its own may show its code as the name, and then the code is not
  // written twice.
  const [name, code] = [nameOf(stock), writtenCodeText(stock)]
  const added = addedAtMs && t('rightPanel.row.addedAt', { date: formatDate(addedAtMs) })

  return (
    <>
      {group && <span className="watchlist-row__group" style={{ background: group.color }} />}
      <span className="watchlist-row__identity" title={[name, code, group?.name, added].filter(Boolean).join(' · ')}>
        <span className="watchlist-row__name">
          {isPinned && <Icon icon={Pin} size="sm" aria-label={t('rightPanel.row.pinned')} />}
          {name}
        </span>
        {name !== code && <small>{code}</small>}
      </span>
      {resonance && !isInReplay && <ResonanceBadge tag={resonance} />}
      <QuoteCells {...quote} />
    </>
  )
}

/** The only part of the panel that a new price renders. */
function QuoteCells({ item: { stock }, quoteClockMs, quotesPending }: QuoteCellsProps) {
  const { t } = useI18n()
  const quote = useWatchlistRowQuote(stock)
  const priceHidden = useAppStore((state) => isReplayed(state, stock))
  // All hooks must run before the early return below, since React needs the same ones on every
  // render.
  const hiddenKey = useAppStore(hiddenReasonKey)
  // The first fill of the list is calm.
  const flashRef = usePriceFlash<HTMLSpanElement>(quotesPending ? undefined : quote?.price)

  if (priceHidden || quote?.isPermissionDenied) {
    // Replay comes before a missing permission when both apply, so the lock gives the reason that
    // the store names.
    const reason = t(priceHidden ? hiddenKey : 'rightPanel.row.permissionDenied')
    return (
      <>
        <span className="watchlist-row__price" data-muted>
          {MISSING_NUMBER}
        </span>
        <span className="watchlist-row__change" title={reason}>
          <Icon icon={Lock} size="sm" aria-label={reason} />
        </span>
      </>
    )
  }
  const stale = quoteStaleness(stock, quote, quoteClockMs)
  // Without a known time the text only says that the quote is old. For a fresh quote this stays
  // falsy, and neither clock nor title appears.
  const staleText =
    stale &&
    (stale.asOfMs
      ? t('rightPanel.row.staleAsOf', { time: formatShortDateTime(stale.asOfMs) })
      : t('rightPanel.row.staleQuote'))
  // A stale quote keeps its figures, but they are muted and the change has sign 0, so it does not
  // count as a rise or fall. The skeleton stands only while the first poll runs; after that a
  // missing quote goes to the formatter as undefined. The final undefined drops the data-muted
  // attribute, since React would write false out as text.
  return (
    <>
      <span
        className="watchlist-row__price"
        title={staleText}
        data-muted={!quote || !!stale || quote.isSuspended || undefined}
      >
        <span ref={flashRef} className="watchlist-row__flash" />
        {stale && <Icon icon={Clock} size="sm" aria-label={staleText} />}
        {!quote && quotesPending ? (
          <Skeleton width={44} height={8} decorative />
        ) : (
          formatInstrumentPrice(quote?.price, stock.market, stock.code)
        )}
      </span>
      <span className="watchlist-row__change" data-sign={stale ? 0 : percentSign(quote?.changePercent)}>
        {quote?.isSuspended ? (
          <small>{t('rightPanel.row.suspended')}</small>
        ) : (
          withRealMinus(formatPercentLabel(quote?.changePercent))
        )}
      </span>
    </>
  )
}

/** A click selects. A right click, the menu key or a long press opens the menu: not every phone turns that into a right click. */
function usePress(onSelect: () => void, onOpenMenu: (screenPoint: Point) => void): ComponentProps<'div'> {
  // The handlers share this between renders, and changing it needs no render.
  const press = useRef({ timer: new Timer(), hasOpenedMenu: false })
  const cancel = () => press.current.timer.clear()
  // Without this, a row that is removed under the finger would still open its menu.
  useEffect(() => cancel, [])
  return {
    onPointerDown({ pointerType, clientX: x, clientY: y }: PointerEvent) {
      // Each press starts anew, or the touch after a long press would lose its click too.
      press.current.hasOpenedMenu = false
      if (pointerType !== 'touch') return
      // The menu opens where the finger went down. Lifting it within 500 ms clears the timer and
      // leaves an ordinary click, and so does the pointercancel that a browser sends when it takes
      // the touch for scrolling, though no click follows that one.
      press.current.timer.start(LONG_PRESS_MS, () => {
        press.current.hasOpenedMenu = true
        onOpenMenu({ x, y })
      })
    },
    onPointerUp: cancel,
    onPointerCancel: cancel,
    // Lifting the finger would click whatever now lies under it, which is the sheet's backdrop.
    onTouchEnd: (event) => press.current.hasOpenedMenu && event.preventDefault(),
    onClick: onSelect,
    // Keeps the browser's own menu from opening over this one.
    onContextMenu(event) {
      event.preventDefault()
      onOpenMenu({ x: event.clientX, y: event.clientY })
    },
  }
}
