import { createContext, use } from 'react'
import { useShallow } from 'zustand/react/shallow'
import { isChartFeatureOn } from '#packages/core/chart/chartUiFeatures.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import type { Row } from './rows.ts'

export const NarrowContext = createContext(false)

/** Whether the workbench is folded into the frame of a phone. */
export function useIsNarrow(): boolean {
  return use(NarrowContext)
}

/** Returns the rows whose condition holds. The caller renders again only when a row comes or goes. */
export function useShownRows<Shown extends Row>(rows: readonly Shown[]): Shown[] {
  const isSignedIn = useAuthStore((state) => state.isLoggedIn && state.user !== null)
  const isNarrow = useIsNarrow()
  return useAppStore(
    useShallow((workspace) =>
      rows.filter(
        ({ feature, when }) => isChartFeatureOn(feature) && (when?.({ workspace, isSignedIn, isNarrow }) ?? true),
      ),
    ),
  )
}
