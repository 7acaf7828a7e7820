/*
 * Shows the groups as tabs and folds those that don't fit into a menu. A ruler row, hidden from
 * assistive technology, renders each name so that an observer can measure it, and
 * computeGroupTabOverflow splits the group ids by those widths. The tabs and the menu each filter
 * the groups by their part of the split, which keeps the given order. The tabs for all stocks and
 * for the holdings stay out of the split and count as fixed width.
 */
import { ChevronDown } from 'lucide-react'
import { useLayoutEffect, useRef, useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { MenuItem } from '#app/kit/menu/MenuItem.tsx'
import { MenuOrSheet } from '#app/kit/menu/MenuOrSheet.tsx'
import { useDropdown } from '#app/kit/menu/useDropdown.ts'
import { TabList } from '#app/kit/tabs/TabList.tsx'
import { Tab, Tabs } from '#app/kit/tabs/Tabs.tsx'
import { hasPagePart } from '#app/platform/pageParts.ts'
import type { WatchlistGroup } from '#state/watchlist/watchlistItems.ts'
import { ALL_GROUPS, HOLDINGS_TAB } from '#state/watchlist/watchlistSlice.ts'
import { computeGroupTabOverflow } from './computeGroupTabOverflow.ts'
import { GroupDot } from './groupMenuParts.tsx'
import './WatchlistGroupTabs.css'

/** These two values must match the style sheet. */
const TAB_GAP_PX = 16
const MORE_BUTTON_PX = 16

interface WatchlistGroupTabsProps {
  groups: readonly WatchlistGroup[]
  activeGroup: string
  countOf: (groupId: string) => number
  onChange: (groupId: string) => void
}

/** The groups that do not fit fold into a menu, but never the active one. Where a page has the holdings, they always have their tab. */
export function WatchlistGroupTabs({ groups, activeGroup, countOf, onChange }: WatchlistGroupTabsProps) {
  const { t } = useI18n()
  const rulerRef = useRef<HTMLDivElement>(null)
  const { button, dropdown } = useDropdown()
  // The zeros and the empty list stand until the observer first reports, which it does soon after
  // it starts to observe.
  const [measured, setMeasured] = useState({ availableWidth: 0, allTabWidth: 0, widths: [] as number[] })

  // Runs again when the groups change, because the words to observe are collected here once. The
  // words are observed along with the ruler, since a name can change its width while the row keeps
  // its own.
  useLayoutEffect(() => {
    const ruler = rulerRef.current!
    const words = [...ruler.children] as HTMLElement[]
    const observer = new ResizeObserver(() => {
      const widths = words.map((word) => word.offsetWidth)
      // Takes the fixed words off the front and leaves only the groups' widths. With two groups
      // and a holdings tab there are four words, so the first two are removed. This relies on the
      // ruler listing the groups last.
      const fixed = widths.splice(0, words.length - groups.length)
      // Starting at minus one gap leaves gaps only between the words: widths of 30 and 50 give -16
      // + 16 + 30 + 16 + 50 = 96.
      const allTabWidth = fixed.reduce((sum, width) => sum + TAB_GAP_PX + width, -TAB_GAP_PX)
      setMeasured({ availableWidth: ruler.offsetWidth, allTabWidth, widths })
    })
    for (const element of [ruler, ...words]) observer.observe(element)
    return () => observer.disconnect()
  }, [groups])

  const { visibleIds, overflowIds } = computeGroupTabOverflow({
    ...measured,
    groupIds: groups.map(({ id }) => id),
    moreButtonWidth: MORE_BUTTON_PX,
    gap: TAB_GAP_PX,
    activeGroupId: activeGroup,
  })
  const all = { id: ALL_GROUPS, name: t('rightPanel.groups.all') }
  // An empty array where the page has no holdings, so that spreading it below adds neither a word
  // nor a tab.
  const holdings = hasPagePart('holdings') ? [{ id: HOLDINGS_TAB, name: t('rightPanel.groups.holdings') }] : []

  // The ruler and the tabs differ in order on purpose: the ruler puts the holdings before the
  // groups for the measurement above, while the tabs put them at the end.
  return (
    <div className="group-tabs">
      <div ref={rulerRef} className="group-tabs__ruler" aria-hidden>
        {[all, ...holdings, ...groups].map(({ id, name }) => (
          <span key={id} className="group-tabs__word">
            {name}
          </span>
        ))}
      </div>
      <Tabs value={activeGroup} onValueChange={onChange}>
        <TabList aria-label={t('rightPanel.groups.tabsAria')}>
          {[all, ...groups.filter(({ id }) => visibleIds.includes(id)), ...holdings].map(({ id, name }) => (
            <Tab key={id} value={id} hasPanel={false}>
              <span className="group-tabs__word" title={id === HOLDINGS_TAB ? name : `${name} · ${countOf(id)}`}>
                {name}
              </span>
            </Tab>
          ))}
        </TabList>
      </Tabs>
      {overflowIds.length > 0 && (
        <IconButton
          {...button}
          size="sm"
          icon={<Icon icon={ChevronDown} size="sm" />}
          aria-label={t('rightPanel.groups.more')}
          aria-haspopup="menu"
        />
      )}
      <MenuOrSheet {...dropdown} label={t('rightPanel.groups.more')} placement="bottom-end">
        {groups
          .filter(({ id }) => overflowIds.includes(id))
          .map(({ id, name, color }) => (
            <MenuItem
              key={id}
              icon={<GroupDot color={color} />}
              label={name}
              trailing={countOf(id)}
              onClick={() => {
                // Once the owner passes this group back as the active one, the next split gives it
                // a tab and may fold another group instead.
                onChange(id)
                dropdown.onClose()
              }}
            />
          ))}
      </MenuOrSheet>
    </div>
  )
}
