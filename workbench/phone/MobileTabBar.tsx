import { ChartCandlestick, Gauge, List, MessageSquareText, User } from 'lucide-react'
import { useI18n } from '#app/i18n/useI18n.ts'
import type { Glyph } from '#app/kit/button/Icon.tsx'
import type { MobileTab } from '#app/platform/phone/mobileTabs.ts'
import { useFeatureFlag } from '#services/config/featureFlags.ts'
import { BarTab } from '#workbench/shell/narrow/NarrowFrame.tsx'

export interface MobileTabRow {
  key: MobileTab
  labelKey: string
  path: string
  Icon: Glyph
  /** Found by guides and journeys under the names that their rows have in the workbench. */
  row: string
  tourId?: string
}

const CHART: MobileTabRow = {
  key: 'chart',
  labelKey: 'shellUi.mobileTabs.chart',
  path: '/chart',
  Icon: ChartCandlestick,
  row: 'chart',
}
const AGENT: MobileTabRow = {
  key: 'ai',
  labelKey: 'shellUi.mobileTabs.ai',
  path: '/ai',
  Icon: MessageSquareText,
  row: 'agent',
  tourId: 'ai-analysis',
}
const ME: MobileTabRow = { key: 'me', labelKey: 'shellUi.mobileTabs.me', path: '/me', Icon: User, row: 'me' }

/** In the order of the bar, which is also that of a swipe from the edge. A tab without a page is not shown. */
const MOBILE_TABS: readonly MobileTabRow[] = [
  { key: 'watchlist', labelKey: 'shellUi.mobileTabs.watchlist', path: '/watchlist', Icon: List, row: 'watchlist' },
  CHART,
  AGENT,
  ME,
]

/** All around the chart: its quote opens over it, and the watchlist is reached from its sheet "More". */
const MOBILE_SHEET_TABS: readonly MobileTabRow[] = [
  CHART,
  { key: 'market', labelKey: 'rightPanel.market.title', path: '/market', Icon: Gauge, row: 'market-tab' },
  AGENT,
  ME,
]

export function useMobileTabs(): { tabs: readonly MobileTabRow[]; areSheetTabs: boolean } {
  const areSheetTabs = useFeatureFlag('mobile-sheet-tabs')
  return { tabs: areSheetTabs ? MOBILE_SHEET_TABS : MOBILE_TABS, areSheetTabs }
}

interface MobileTabBarProps {
  tabs: readonly MobileTabRow[]
  litTab: MobileTab | undefined
  onPress: (tab: MobileTabRow) => void
}

export function MobileTabBar({ tabs, litTab, onPress }: MobileTabBarProps) {
  const { t } = useI18n()
  return (
    <nav className="bottom-bar m2-tabbar" data-shortcut-scope="chart" aria-label={t('shellUi.mobileShell.tabbarAria')}>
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
