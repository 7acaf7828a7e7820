/*
 * Keeps the watched stocks in one line of a footer, moves those that don't fit into a menu, and
 * shows the details of one stock at a time. useFittingCount measures the row, and its number
 * splits the items between the two places. Row and menu open a stock in the same way, by setting
 * the anchor element and then the open id, from which the popover is drawn. On a past review the
 * details are read-only and the button that removes all is left out.
 */
import { Trash2 } from 'lucide-react'
import { useLayoutEffect, useRef, useState } from 'react'
import { t as translate } from '#app/i18n/i18n.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { confirmDialog } from '#app/kit/dialog/confirm/confirmDialog.ts'
import { DropdownPortal } from '#app/kit/menu/DropdownPortal.tsx'
import { MenuItem } from '#app/kit/menu/MenuItem.tsx'
import { MenuOrSheet } from '#app/kit/menu/MenuOrSheet.tsx'
import { useDropdown } from '#app/kit/menu/useDropdown.ts'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import { useSettledQuotes } from '#features/review/data/useSettledQuotes.ts'
import { WatchItemDetail } from '#features/review/stocks/detail/WatchItemDetail.tsx'
import type { SettledQuote } from '#market-data/end-of-day/fetchSettledQuotes.ts'
import { useInstrumentNames } from '#market-data/instruments/instrumentNames.ts'
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
import { activeWatchItems, type WatchItem } from '#packages/core/review/records/watchItems.ts'
import { formatSignedPercent, reviewToneClass, watchItemToInstrument } from '#state/review/model/model.ts'
import { review, useFiguresDate, useIsPastReview, useReviewWorkflow } from './reviewDay.ts'
import './WatchDock.css'

/** All stocks that the day watches, in view at every step. */
export function WatchDock() {
  const { t } = useI18n()
  const items = activeWatchItems(useReviewWorkflow().watchItems)
  const isPast = useIsPastReview()
  const quotes = useSettledQuotes(items.map(watchItemToInstrument), useFiguresDate())
  const { nameOf } = useInstrumentNames()
  // Keeping the id instead of the item means that the popover shows the item's current data. Once
  // the item leaves the list, the search below finds nothing and the popover goes away.
  const [openId, setOpenId] = useState<string>()
  // The hooks stand before the return for an empty list, as they must run on each render.
  const { row, shownCount } = useFittingCount(items.length)
  const more = useDropdown()
  const anchor = useRef<HTMLElement>(null)
  const open = items.find(({ id }) => id === openId)
  if (items.length === 0) return null
  // The row still renders these items, because the measuring needs them in the layout. There they
  // are hidden from assistive technology and can't be reached by Tab; the menu is their way in.
  const hidden = items.slice(shownCount)

  return (
    <footer className="watch-dock" aria-label={t('reviewFlow.watchDock.title')}>
      <strong>{t('reviewFlow.watchDock.count', { count: items.length })}</strong>
      <ul ref={row}>
        {items.map((item, index) => (
          <li key={item.id} aria-hidden={index >= shownCount || undefined}>
            <DockItem
              item={item}
              quote={quotes[toQualifiedCode(watchItemToInstrument(item))]}
              isOpen={item.id === openId}
              isReachable={index < shownCount}
              onOpen={(element) => {
                // Setting a ref doesn't render, so the anchor goes first and the state change
                // after it draws the popover at the new element. A click on the stock that is
                // already open closes it.
                anchor.current = element
                setOpenId(item.id === openId ? undefined : item.id)
              }}
            />
          </li>
        ))}
      </ul>
      {hidden.length > 0 && (
        <button type="button" className="watch-dock__more" aria-haspopup="menu" {...more.button}>
          {t('reviewFlow.watchDock.more', { count: hidden.length })}
        </button>
      )}
      {!isPast && items.length > 1 && (
        <Tooltip content={t('reviewFlow.watchDock.removeAll')}>
          <IconButton
            size="sm"
            icon={<Icon icon={Trash2} size="sm" />}
            aria-label={t('reviewFlow.watchDock.removeAll')}
            onClick={() => void removeAll(items.length)}
          />
        </Tooltip>
      )}
      <MenuOrSheet {...more.dropdown} label={t('reviewFlow.watchDock.title')} placement="top-end">
        {hidden.map((item) => (
          <MenuItem
            key={item.id}
            label={nameOf(watchItemToInstrument(item))}
            trailing={formatSignedPercent(quotes[toQualifiedCode(watchItemToInstrument(item))]?.changePercent)}
            onClick={() => {
              more.dropdown.onClose()
              // The stock's own button is on a line out of view, so the details hang from the
              // button that opened the menu.
              anchor.current = more.button.ref.current
              setOpenId(item.id)
            }}
          />
        ))}
      </MenuOrSheet>
      {open && (
        <DropdownPortal
          isOpen
          anchorRef={anchor}
          onClose={() => setOpenId(undefined)}
          role="dialog"
          placement="top-start"
          className="ks-popover watch-dock__detail"
          ariaLabel={nameOf(watchItemToInstrument(open))}
          autoFocus
        >
          <WatchItemDetail key={open.id} item={open} readOnly={isPast} onClose={() => setOpenId(undefined)} />
        </DropdownPortal>
      )}
    </footer>
  )
}

/**
 * This is no component and can't use the hook, hence the plain translate function. The count
 * serves the title only; the store action takes no list, so it works on what the store holds once
 * the user has confirmed.
 */
async function removeAll(count: number): Promise<void> {
  const isConfirmed = await confirmDialog({
    variant: 'danger',
    title: translate('reviewFlow.watchDock.removeAllTitle', { count }),
    message: translate('reviewFlow.watchDock.removeAllMessage'),
    confirmText: translate('reviewFlow.watchDock.removeAll'),
  })
  if (isConfirmed) review().removeAllWatchItems()
}

interface DockItemProps {
  item: WatchItem
  quote: SettledQuote | undefined
  isOpen: boolean
  isReachable: boolean
  onOpen: (element: HTMLElement) => void
}

function DockItem({ item, quote, isOpen, isReachable, onOpen }: DockItemProps) {
  const { nameOf } = useInstrumentNames()
  // This is undefined until a quote is there, and also when the stock has none. The tone and the
  // text both take that value, so the button renders with its name meanwhile.
  const change = quote?.changePercent
  return (
    <button
      type="button"
      aria-haspopup="dialog"
      aria-expanded={isOpen}
      tabIndex={isReachable ? 0 : -1}
      onClick={({ currentTarget }) => onOpen(currentTarget)}
    >
      {nameOf(watchItemToInstrument(item))}{' '}
      <span className={reviewToneClass(change)}>{formatSignedPercent(change)}</span>
    </button>
  )
}

/** The row wraps, and only its first line is in view. */
function useFittingCount(count: number) {
  const row = useRef<HTMLUListElement>(null)
  // The first render takes all items as fitting. The layout effect corrects that before the
  // browser paints, so the full count doesn't flash up.
  const [shownCount, setShownCount] = useState(count)
  useLayoutEffect(() => {
    const list = row.current
    // An empty dock renders no list. When the first stock arrives, the changed count runs the
    // effect again and finds the row.
    if (!list) return undefined
    const measure = () => {
      const children = [...list.children] as HTMLElement[]
      const firstTop = children[0]?.offsetTop
      // Children on the first line share one offsetTop. With tops of 8, 8, 8 and 36 the first
      // different one is at index 3, so three are shown and the fourth goes to the menu. A result
      // of -1 means that all are on one line.
      const hidden = children.findIndex((child) => child.offsetTop !== firstTop)
      setShownCount(hidden < 0 ? children.length : hidden)
    }
    measure()
    const sizes = new ResizeObserver(measure)
    // The children are watched as well as the list, since a name or a percentage that arrives
    // later changes a button's width and can move the line break while the list keeps its width.
    for (const element of [list, ...list.children]) sizes.observe(element)
    return () => sizes.disconnect()
  }, [count])
  return { row, shownCount }
}
