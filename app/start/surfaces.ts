import type { ComponentType } from 'react'
import { lazyWithRetry } from '#app/kit/loading/lazyWithRetry.tsx'

export type AppSurface = 'boot-fallback' | 'chart-only' | 'mobile-app' | 'desktop-app'

interface SurfaceInput {
  isChartOnly: boolean
  isMarketingEmbed: boolean
  authHydrated: boolean
  authRestoring: boolean
  isMobileDevice: boolean
}

const LABEL = { displayKey: 'miscUi.appShell.workspace' }

const OneChart = lazyWithRetry(() => import('#features/chart-only/ChartOnlySurface.tsx'), 'ChartOnlySurface', LABEL)
const loadWorkbench = () => import('#workbench/shell/MainLayout.tsx')

/** A surface is mounted once the workspace has loaded and has an instrument, and anew for every user. */
export const SURFACES: Record<Exclude<AppSurface, 'boot-fallback'>, ComponentType> = {
  'chart-only': OneChart,
  'mobile-app': lazyWithRetry(loadWorkbench, 'PhoneLayout', LABEL),
  'desktop-app': lazyWithRetry(loadWorkbench, 'MainLayout', LABEL),
}

export function selectAppSurface(input: SurfaceInput): AppSurface {
  if (!input.isMarketingEmbed && (!input.authHydrated || input.authRestoring)) return 'boot-fallback'
  if (input.isChartOnly) return 'chart-only'
  return input.isMobileDevice ? 'mobile-app' : 'desktop-app'
}
