import { isDetachedChartWindow } from './bridge/desktopBridge.ts'
import { chartOnlyQuery } from './chartOnlyQuery.ts'

type SingleChartPage = 'chart-window' | 'chart-tab' | 'embed'

/**
 * The pages with a single chart that have a part of the workbench. Every other page has all parts. Whatever opens a part
 * shows its control only where the page has it.
 */
const PAGES_WITH = {
  /** The bars and panels around the charts, and the replay. */
  workbench: [],
  'indicator-picker': ['chart-window', 'chart-tab'],
  /** A chart window has no token of its own to ask the community with. */
  'community-scripts': ['chart-tab'],
  'script-editing': ['chart-tab'],
  'script-studio': [],
  'account-dialog': [],
  holdings: [],
  agent: [],
  rankings: [],
} satisfies Record<string, readonly SingleChartPage[]>

/** The answer is the same for the life of the page. */
export function hasPagePart(part: keyof typeof PAGES_WITH): boolean {
  const page = singleChartPage()
  const pages: readonly SingleChartPage[] = PAGES_WITH[part]
  return page === undefined || pages.includes(page)
}

function singleChartPage(): SingleChartPage | undefined {
  if (isDetachedChartWindow()) return 'chart-window'
  if (chartOnlyQuery.isMarketingEmbed) return 'embed'
  return chartOnlyQuery.isChartOnly ? 'chart-tab' : undefined
}
