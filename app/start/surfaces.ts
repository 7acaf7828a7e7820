import { lazyWithRetry, type LazyComponent } from '#app/kit/loading/lazyWithRetry.tsx'
import { prepareChartWorker } from '#chart/worker/createChartWorker.ts'
import { loadMarketData } from './duties/MarketDataSlot.tsx'

export type AppSurface = 'boot-fallback' | 'chart-only' | 'mobile-app' | 'desktop-app'

interface SurfaceInput {
  isChartOnly: boolean
  isMarketingEmbed: boolean
  authHydrated: boolean
  authRestoring: boolean
  isMobileDevice: boolean
}

const LABEL = { displayKey: 'miscUi.appShell.workspace' }

/** A surface is mounted once the workspace has loaded and has an instrument, and anew for every user. */
export const SURFACES: Record<Exclude<AppSurface, 'boot-fallback'>, LazyComponent<object>> = {
  'chart-only': lazyWithRetry(() => import('#workbench/chart-only/ChartOnlyLayout.tsx'), 'ChartOnlyLayout', LABEL, {
    texts: 'frame',
  }),
  'mobile-app': lazyWithRetry(() => import('#workbench/phone/MobileShell.tsx'), 'MobileShell', LABEL, {
    texts: 'frame',
  }),
  'desktop-app': lazyWithRetry(() => import('#workbench/shell/MainLayout.tsx'), 'MainLayout', LABEL, {
    texts: 'first',
  }),
}

export function selectAppSurface(input: SurfaceInput): AppSurface {
  if (!input.isMarketingEmbed && (!input.authHydrated || input.authRestoring)) return 'boot-fallback'
  return surfaceAfterBoot(input)
}

/** Session and cloud take several round trips. The surface's code and its chart's worker load meanwhile. */
export function preloadSurface(input: Pick<SurfaceInput, 'isChartOnly' | 'isMobileDevice'>): void {
  void loadMarketData()
  SURFACES[surfaceAfterBoot(input)].preload()
  prepareChartWorker()
}

function surfaceAfterBoot({ isChartOnly, isMobileDevice }: Pick<SurfaceInput, 'isChartOnly' | 'isMobileDevice'>) {
  if (isChartOnly) return 'chart-only'
  return isMobileDevice ? 'mobile-app' : 'desktop-app'
}
