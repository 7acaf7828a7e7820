import { ChartCandlestick, List, MessageSquareText, User } from 'lucide-react'
import { useI18n } from '#app/i18n/useI18n.ts'
import type { Glyph } from '#app/kit/button/Icon.tsx'
import type { MobileTab } from '#app/platform/phone/mobileTabs.ts'
import { BarTab } from '#workbench/shell/narrow/NarrowFrame.tsx'

interface MobileTabRow {
  key: MobileTab
  labelKey: string
  path: string
  Icon: Glyph
  /** Found by guides and journeys under the names that their rows have in the workbench. */
  row: string
  tourId?: string
}

/** In the order of the bar, which is also that of a swipe from the edge. A tab without a page is not shown. */
export const MOBILE_TABS: readonly MobileTabRow[] = [
  { key: 'watchlist', labelKey: 'shellUi.mobileTabs.watchlist', path: '/watchlist', Icon: List, row: 'watchlist' },
  { key: 'chart', labelKey: 'shellUi.mobileTabs.chart', path: '/chart', Icon: ChartCandlestick, row: 'chart' },
  {
    key: 'ai',
    labelKey: 'shellUi.mobileTabs.ai',
    path: '/ai',
    Icon: MessageSquareText,
    row: 'agent',
    tourId: 'ai-analysis',
  },
  { key: 'me', labelKey: 'shellUi.mobileTabs.me', path: '/me', Icon: User, row: 'me' },
]

interface MobileTabBarProps {
  tabs: readonly MobileTabRow[]
  litTab: MobileTab | undefined
  onPress: (tab: MobileTabRow) => void
}

export function MobileTabBar({ tabs, litTab, onPress }: MobileTabBarProps) {
  const { t } = useI18n()
  return (
    <nav className="bottom-bar m2-tabbar" aria-label={t('shellUi.mobileShell.tabbarAria')}>
      {tabs.map((tab) => (
        <BarTab
          key={tab.key}
          icon={tab.Icon}
          label={t(tab.labelKey)}
          data-row={tab.row}
          data-tour-id={tab.tourId}
          aria-current={tab.key === litTab ? 'page' : undefined}
          onClick={() => onPress(tab)}
        />
      ))}
    </nav>
  )
}
