// The virtual list of instruments that a category and the search results share.
import { useVirtualizer } from '@tanstack/react-virtual'
import { Star } from 'lucide-react'
import { useEffect, useRef, type ComponentProps, type CSSProperties, type KeyboardEvent } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Badge } from '#app/kit/button/Badge.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { classNames } from '#app/kit/classNames.ts'
import { nextNavIndex } from '#app/kit/interaction/nextNavIndex.ts'
import { usePhoneLayout } from '#app/platform/device/usePhoneLayout.ts'
import { isMainlandIndex } from '#features/picker/categories/instrumentMarketKey.ts'
import { displayCodeOf, venueTextOf, type PickerInstrument } from '#features/picker/PickerInstrument.ts'
import { useInstrumentNames } from '#market-data/instruments/instrumentNames.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
import type { PickerStar } from './usePickerWatchlistStar.tsx'
import './PickerRows.css'

/**
 * Rows are not measured in the page. The virtualizer places them by these heights, and each row is
 * given the same height by its style.
 */
const ROW_HEIGHT_PX = { desktop: 28, phone: 44 }
const OVERSCAN_ROWS = 8
const RANKED_ROWS = 10

/**
 * PickerRows hands these on whole to each row, replacing only onSelectIndex.
 */
interface RowsProps {
  /** The prefix is also the id of the list itself. */
  rowIdPrefix: string
  items: readonly PickerInstrument[]
  selectedIndex: number
  star: PickerStar
  showTopRank?: boolean
  /**
   * Puts the code after the name, leaves out the rank and the subcategory column, and adds small
   * facts beside the name.
   */
  globalLayout?: boolean
  showKindBadge?: boolean
  /** Without a title there is no such column. */
  subColumnTitle?: string
  onRowClick: (item: PickerInstrument) => void
  onSelectIndex: (index: number) => void
}

interface PickerRowsProps extends RowsProps {
  label: string
  isBusy: boolean
  isStale?: boolean
}

/**
 * The selection belongs to the owner: pointer and keys only report an index through onSelectIndex,
 * and the new selectedIndex comes back as a prop. Keyboard focus stays on the listbox, which names
 * the selected row through aria-activedescendant, so the row ids must keep the form prefix-index.
 */
export function PickerRows({ label, isBusy, isStale, ...rows }: PickerRowsProps) {
  const { t } = useI18n()
  const { rowIdPrefix, items, selectedIndex, star, globalLayout, subColumnTitle } = rows
  const rowHeightPx = ROW_HEIGHT_PX[usePhoneLayout() ? 'phone' : 'desktop']
  const scrollRef = useRef<HTMLDivElement>(null)
  // Index of the row that the pointer has just selected, or -1 when the selection came from
  // elsewhere.
  const hoveredIndex = useRef(-1)
  const list = useVirtualizer({
    count: items.length,
    getScrollElement: () => scrollRef.current,
    estimateSize: () => rowHeightPx,
    overscan: OVERSCAN_ROWS,
  })
  // The virtualizer caches row sizes, so a switch between phone and desktop height needs a new
  // measurement, or the rows would keep their old places.
  useEffect(() => list.measure(), [list, rowHeightPx])
  useEffect(() => {
    // Following the pointer onto a half-shown row would scroll the list away under it.
    if (selectedIndex !== hoveredIndex.current) list.scrollToIndex(selectedIndex)
    // The mark holds for one run only. If new items arrive later, or a key moves the selection,
    // the list scrolls to the selected row again.
    hoveredIndex.current = -1
  }, [list, selectedIndex, items])

  function hover(index: number): void {
    // Mouse moves repeat over the same row. Marking it again would change no selection, so the
    // effect would not run to clear the mark, and a later scroll to that row could be skipped.
    if (index === selectedIndex) return
    hoveredIndex.current = index
    rows.onSelectIndex(index)
  }

  function handleKeyDown(event: KeyboardEvent): void {
    // Only keys pressed on the list itself count, not those that bubble up from an element inside
    // it.
    if (event.target !== event.currentTarget) return
    // A numeric result moves the selection, and Enter opens the selected item if there is one. Any
    // other key returns before preventDefault, so the browser still handles it.
    const [next, item] = [nextNavIndex(selectedIndex, items.length, event.key), items[selectedIndex]]
    if (typeof next === 'number') rows.onSelectIndex(next)
    else if (event.key === 'Enter' && item) rows.onRowClick(item)
    else return
    event.preventDefault()
  }

  // The header repeats the column order of PickerInstrumentRow, so the two must change together:
  // code before name as a rule, name before code in the global layout.
  const [code, name] = [t('chartUi.picker.code'), t('chartUi.picker.name')]
  // Rows and stars are two layers drawn from the same virtual items with equal top and height,
  // which keeps each star on its row. The spread of the row props comes before onSelectIndex, so a
  // row's mouse moves go through hover and not straight to the owner. Only the star of the
  // selected row can be reached with Tab. Scrolling closes the group menu.
  return (
    <div className={classNames('picker-rows', globalLayout && 'picker-rows--global')} data-stale={isStale || undefined}>
      <div className="picker-row picker-row--header" aria-hidden>
        {!globalLayout && <span className="picker-row__rank" />}
        {!globalLayout && <span className="picker-row__code">{code}</span>}
        <span className="picker-row__name">{name}</span>
        {globalLayout && <span className="picker-row__code">{code}</span>}
        {!globalLayout && subColumnTitle && <span className="picker-row__sub">{subColumnTitle}</span>}
        <span className="picker-star" />
      </div>
      <div ref={scrollRef} className="picker-rows__list" onScroll={star.closeGroupMenu}>
        <div
          id={rowIdPrefix}
          style={{ height: list.getTotalSize() }}
          role="listbox"
          tabIndex={0}
          aria-label={label}
          aria-busy={isBusy}
          aria-activedescendant={`${rowIdPrefix}-${selectedIndex}`}
          onKeyDown={handleKeyDown}
        >
          {list.getVirtualItems().map(({ index, start, size }) => (
            <PickerInstrumentRow
              key={toQualifiedCode(items[index]!)}
              {...rows}
              index={index}
              style={{ top: start, height: size }}
              onSelectIndex={hover}
            />
          ))}
        </div>
        {/* A screen reader cannot reach a button within an option, so the stars lie over the rows. */}
        {list.getVirtualItems().map(({ index, start, size }) => (
          <div
            key={toQualifiedCode(items[index]!)}
            className="picker-rows__star"
            style={{ top: start, height: size }}
            onMouseMove={() => hover(index)}
          >
            <RowStar
              item={items[index]!}
              star={star}
              aria-describedby={`${rowIdPrefix}-${index}`}
              tabIndex={index === selectedIndex ? 0 : -1}
            />
          </div>
        ))}
      </div>
      {star.groupMenu}
    </div>
  )
}

/**
 * The tooltip repeats the accessible name. The caller's props are spread last and so win over the
 * defaults set here.
 */
function StarButton({
  isWatched,
  ...button
}: { isWatched: boolean } & Omit<ComponentProps<typeof IconButton>, 'icon'>) {
  return (
    <IconButton
      size="sm"
      className="picker-star"
      icon={<Icon icon={Star} size="sm" />}
      title={button['aria-label']}
      data-watched={isWatched || undefined}
      {...button}
    />
  )
}

/**
 * The index must lie within items, as the item is read without a check.
 */
function PickerInstrumentRow({ index, style, ...rows }: RowsProps & { index: number; style: CSSProperties }) {
  const { nameOf } = useInstrumentNames()
  const { items, globalLayout } = rows
  const item = items[index]!
  const isSelected = index === rows.selectedIndex
  const venue = venueTextOf(item)
  const code = <span className="picker-row__code">{displayCodeOf(item)}</span>

  // Only the rows near the visible part exist in the page, so position and total are stated for
  // screen readers: index 499 of 1000 items is announced as 500 of 1000. The last span leaves the
  // star's column empty, because the button itself lies in the layer above.
  return (
    <div
      id={`${rows.rowIdPrefix}-${index}`}
      className="picker-row"
      style={style}
      role="option"
      aria-selected={isSelected}
      aria-posinset={index + 1}
      aria-setsize={items.length}
      onClick={() => rows.onRowClick(item)}
      // Not on entering: new rows that appear under a resting pointer must not change what Enter opens.
      onMouseMove={() => rows.onSelectIndex(index)}
    >
      {!globalLayout && (
        <span className="picker-row__rank">{rows.showTopRank && index < RANKED_ROWS && index + 1}</span>
      )}
      {!globalLayout && code}
      <span className="picker-row__name">
        <span>{nameOf(item)}</span>
        {globalLayout && <GlobalFacts item={item} showKind={rows.showKindBadge} />}
        {venue && <Badge size="sm">{venue}</Badge>}
      </span>
      {globalLayout && code}
      {!globalLayout && rows.subColumnTitle && (
        <span className="picker-row__sub" title={joinFacts(item.pickerSubcategoryLabel, item.productKindLabel)}>
          {subTextOf(item)}
        </span>
      )}
      <span className="picker-star" />
    </div>
  )
}

interface RowStarProps extends Pick<ComponentProps<typeof IconButton>, 'aria-describedby' | 'tabIndex'> {
  item: StockInfo
  star: PickerStar
}

/**
 * With watchlist groups the star is described as a menu button, expanded while the menu is open
 * for this very instrument. Without groups it is a toggle whose pressed state tells whether the
 * instrument is watched. Both compare qualified codes.
 */
export function RowStar({ item, star, ...button }: RowStarProps) {
  const { t } = useI18n()
  const key = toQualifiedCode(item)
  const isWatched = star.watchlistCodes.has(key)
  return (
    <StarButton
      isWatched={isWatched}
      aria-label={t(starTextKey(isWatched, star.hasWatchlistGroups))}
      {...button}
      {...(star.hasWatchlistGroups
        ? { 'aria-haspopup': 'menu', 'aria-expanded': star.groupMenuStockKey === key }
        : { 'aria-pressed': isWatched })}
      onClick={(event) => star.handleStarClick(event, item)}
    />
  )
}

/**
 * An empty subcategory label also falls back to the product kind. The list compares these same
 * texts to decide whether the column is worth showing.
 */
export function subTextOf(item: PickerInstrument): string | undefined {
  return item.pickerSubcategoryLabel || item.productKindLabel
}

/**
 * With no facts the joined text is empty, and React then renders nothing, not even an empty small
 * element.
 */
function GlobalFacts({ item, showKind }: { item: PickerInstrument; showKind?: boolean }) {
  const { t } = useI18n()
  const facts = joinFacts(showKind && item.productKindLabel, isMainlandIndex(item) && t('chartUi.picker.noOrderBook'))
  return facts && <small>{facts}</small>
}

/**
 * The text names what a click will do, not the present state: a watched instrument without groups
 * gets the text for removal.
 */
function starTextKey(isWatched: boolean, hasGroups: boolean): string {
  if (hasGroups) return isWatched ? 'chartUi.picker.manageWatchlistGroups' : 'chartUi.picker.addToWatchlistWithGroup'
  return isWatched ? 'chartUi.picker.removeFromWatchlist' : 'chartUi.picker.addToWatchlist'
}

/**
 * Drops false, undefined and empty parts, so no separator is left hanging: (false, 'A') gives "A",
 * and ('A', 'B') gives "A · B".
 */
function joinFacts(...facts: (string | false | undefined)[]): string {
  return facts.filter(Boolean).join(' · ')
}
