import { AGENT, AgentTab } from '#workbench/phone/AgentTab.tsx'
import { ChartTab } from '#workbench/phone/ChartTab.tsx'
import { MeTab } from '#workbench/phone/MeTab.tsx'
import { lazyScreen, type Screen } from './lazyScreen.tsx'
import type { PhoneScreenProps, PhoneScreenRow } from './rows.ts'

/**
 * The pages of the phone. A page without a row isn't there, nor is the tab or the entry that leads to it. The panes of
 * `RAIL` need none: they open under their ids, such as "/alerts", from the chart's sheet "More".
 */
export const PHONE_SCREENS: readonly PhoneScreenRow[] = [
  { path: '/chart', screen: loaded(ChartTab), staysMounted: true },
  {
    path: '/watchlist',
    pane: 'watchlist',
    screen: lazyScreen(
      () => import('#features/watchlist/WatchlistPanel.tsx'),
      'WatchlistPane',
      'rightPanel.watchlist.title',
    ),
  },
  { path: '/ai', pane: 'agent', screen: loaded(AgentTab, AGENT.preload), staysMounted: true },
  {
    path: '/indicator',
    screen: lazyScreen(
      () => import('#features/indicators/phone/MobileIndicatorPage.tsx'),
      'MobileIndicatorPage',
      'toolbar.topbar.indicatorPanel',
    ),
  },
  {
    path: '/review',
    screen: lazyScreen(
      () => import('#features/review/MobileNotice.tsx'),
      'MobileNotice',
      'reviewFlow.panel.dailyReview',
    ),
  },
  {
    path: '/education',
    pane: 'education',
    screen: lazyScreen(
      () => import('#features/education/EducationPanel.tsx'),
      'EducationPanel',
      'eduPanel.panel.title',
    ),
  },
  { path: '/me', screen: loaded(MeTab) },
]

/** For a page that is small, or shown first, and comes with the shell. */
function loaded(
  Component: Screen<PhoneScreenProps>['Component'],
  preload: Screen['preload'] = () => {},
): Screen<PhoneScreenProps> {
  return { Component, preload, useIsReady: () => true }
}
