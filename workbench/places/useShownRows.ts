import { createContext, use } from 'react'
import { useShallow } from 'zustand/react/shallow'
import { isChartFeatureOn } from '#packages/core/chart/chartUiFeatures.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import type { Conditions } from './rows.ts'

/** The frame around the charts: the workbench, the same folded into a narrow window, or the phone's shell. */
export type Frame = 'wide' | 'narrow' | 'phone'

export const FrameContext = createContext<Frame>('wide')

/** Whether menus open as sheets, and the bars have room for icons only. */
export function useIsNarrow(): boolean {
  return use(FrameContext) !== 'wide'
}

/** Returns the rows whose condition holds. The caller renders again only when a row comes or goes. */
export function useShownRows<Shown extends Conditions>(rows: readonly Shown[]): Shown[] {
  const isSignedIn = useAuthStore((state) => state.isLoggedIn && state.user !== null)
  const frame = use(FrameContext)
  const situation = { isSignedIn, isNarrow: frame !== 'wide', isPhone: frame === 'phone' }
  return useAppStore(
    useShallow((workspace) =>
      rows.filter(({ feature, when }) => isChartFeatureOn(feature) && (when?.({ workspace, ...situation }) ?? true)),
    ),
  )
}
