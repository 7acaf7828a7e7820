/*
 * Draws the indicator list of the price pane from the items it is handed, together with a header
 * that can fold it, offer the picker for an empty list, and open a menu. The picker, badge and
 * menu come from `legendParts` and may be absent, so the header tests for them before use. The
 * rows stand in a scroll box whose two data attributes tell whether more rows lie above or below.
 * Those marks are set straight on the element, outside React's state, so scrolling renders nothing
 * again.
 */
import { ChevronDown, ChevronUp, Ellipsis, Plus } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { nameWithShownText } from '#app/kit/button/nameWithShownText.ts'
import { LateBoundary } from '#app/kit/loading/LateBoundary.tsx'
import type { LateComponent } from '#app/kit/loading/lazyWithRetry.tsx'
import { DropdownPortal } from '#app/kit/menu/DropdownPortal.tsx'
import { useDropdown } from '#app/kit/menu/useDropdown.ts'
import { WaitingMenu } from '#app/kit/menu/WaitingMenu.tsx'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import { hasPagePart } from '#app/platform/pageParts.ts'
import { useHostedChart } from '#chart/host/HostedChart.ts'
import { useBoxFact } from '#chart/host/useBoxFact.ts'
import { ActiveIndicatorRow } from './ActiveIndicatorRow.tsx'
import { isSmallChart } from './LegendRoom.ts'
import { legendParts } from './legendParts.ts'
import type { LegendItem } from './legendSources.ts'

/** The list in the price pane. Its header stands below the rows, so that it leaves no gap while it does not show. */
export function ActiveIndicatorsPanel({ items }: { items: LegendItem[] }) {
  const { t } = useI18n()
  const { container } = useHostedChart().controller.getCanvasElements()
  const { openPicker, TemplateBadge, Menu } = legendParts()
  const isSmall = useBoxFact(container, isSmallChart)
  // The state stays undefined until the user presses the toggle, and so long the default follows
  // the chart's size: a chart 500 px wide starts collapsed, since 500 is less than 520, and opens
  // when it is widened. After the first press the stored boolean wins over later resizes.
  const [isCollapsed = isSmall, setCollapsed] = useState<boolean>()
  const hasItems = items.length > 0
  // The label names what a press will do, not the present state.
  const toggleLabel = t(isCollapsed ? 'chartUi.indicator.panelExpand' : 'chartUi.indicator.panelCollapse')
  return (
    <div
      className="indicator-panel"
      role="group"
      aria-label={t('chartUi.indicator.title')}
      data-state={!hasItems ? 'empty' : isCollapsed ? 'collapsed' : 'expanded'}
    >
      {hasItems && !isCollapsed && <Rows items={items} />}
      <div className="indicator-panel__header">
        {hasItems && (
          <Tooltip content={toggleLabel}>
            <Button
              variant="ghost"
              size="xs"
              icon={<Icon icon={isCollapsed ? ChevronDown : ChevronUp} size="sm" />}
              aria-label={nameWithShownText(toggleLabel, isCollapsed ? String(items.length) : '')}
              aria-expanded={!isCollapsed}
              onClick={() => setCollapsed(!isCollapsed)}
            >
              {isCollapsed && items.length}
            </Button>
          </Tooltip>
        )}
        {!hasItems && openPicker && hasPagePart('indicator-picker') && (
          <Tooltip content={t('chartUi.indicator.addToChartHint')}>
            <Button variant="ghost" size="xs" icon={<Icon icon={Plus} size="sm" />} onClick={() => openPicker()}>
              {t('chartUi.indicator.addIndicator')}
            </Button>
          </Tooltip>
        )}
        {hasItems && TemplateBadge && (
          <LateBoundary screen={TemplateBadge}>
            <TemplateBadge />
          </LateBoundary>
        )}
        {Menu && <MenuButton Menu={Menu} />}
      </div>
    </div>
  )
}

/**
 * Once the list has reached its greatest height, another row changes its scroll height but not its
 * box, which a ResizeObserver does not report. The effect therefore depends on the number of
 * items: a new observer reports once as soon as it observes, and that call renews the marks.
 */
function Rows({ items }: { items: LegendItem[] }) {
  const listRef = useRef<HTMLDivElement>(null)
  useEffect(() => {
    const list = listRef.current!
    const observer = new ResizeObserver(() => markOverflow(list))
    observer.observe(list)
    return () => observer.disconnect()
  }, [items.length])
  return (
    <div ref={listRef} className="indicator-panel__rows" onScroll={(event) => markOverflow(event.currentTarget)}>
      {items.map((item, position) => (
        <ActiveIndicatorRow key={keyOf(items, position)} item={item} />
      ))}
    </div>
  )
}

/**
 * `scrollTop` may be a fraction while the two heights are whole numbers, so a rest below one pixel
 * counts as the end. With a scroll height of 400, a client height of 200 and a `scrollTop` of
 * 199.5, the rest is 0.5 and nothing is marked below.
 */
function markOverflow(list: HTMLElement): void {
  list.toggleAttribute('data-more-above', list.scrollTop >= 1)
  list.toggleAttribute('data-more-below', list.scrollHeight - list.clientHeight - list.scrollTop >= 1)
}

/** A row keeps its key, and so the focus, when it is hidden or when another row goes. */
function keyOf(items: LegendItem[], position: number): string {
  // The number after the id counts the earlier items with the same id, so two rows of `builtin_MA`
  // get `builtin_MA:0` and `builtin_MA:1`. Rows with other ids do not enter the count and can come
  // and go without changing these keys.
  const { id } = items[position]!
  return `${id}:${items.slice(0, position).filter((item) => item.id === id).length}`
}

/**
 * `mayLoad` follows the dropdown, so the menu's code can wait for the first opening, with
 * `WaitingMenu` on the same dropdown as the fallback. The tooltip is off while the menu is open,
 * so that the two do not overlap.
 */
function MenuButton({ Menu }: { Menu: LateComponent<{ onClose: () => void }> }) {
  const { t } = useI18n()
  const { button, dropdown } = useDropdown()
  const label = t('chartUi.indicator.panelMenu')
  return (
    <>
      <Tooltip content={label} disabled={dropdown.isOpen}>
        <IconButton
          {...button}
          size="xs"
          icon={<Icon icon={Ellipsis} size="sm" />}
          aria-label={label}
          aria-haspopup="dialog"
        />
      </Tooltip>
      <LateBoundary screen={Menu} mayLoad={dropdown.isOpen} fallback={<WaitingMenu {...dropdown} />}>
        <DropdownPortal {...dropdown} role="dialog" className="ks-menu" ariaLabel={label} autoFocus>
          <Menu onClose={dropdown.onClose} />
        </DropdownPortal>
      </LateBoundary>
    </>
  )
}
