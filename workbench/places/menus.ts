import { ChartBar } from 'lucide-react'
import type { AnalysisRow, MenuItemRow } from './rows.ts'

/** The analyses that the toolbar switches on and off. */
export const RESEARCH_MENU: readonly AnalysisRow[] = [
  {
    id: 'vp',
    feature: 'advanced.volume_profile',
    indicatorType: 'VOLUME_PROFILE',
    labelKey: 'toolbar.moreMenu.volumeProfileLabel',
    descriptionKey: 'toolbar.moreMenu.volumeProfile',
    icon: ChartBar,
  },
]

/** The toolbar has no strategy button while this is empty. */
export const STRATEGY_MENU: readonly MenuItemRow[] = []
