import { useEffect } from 'react'
import { openShellPath, settledShellPath } from '#app/platform/back/useOverlayBackClose.ts'
import { useOpenAnalysis } from '#features/analyses/analysisScreens.ts'
import {
  closeIndicatorPicker,
  openIndicatorPicker,
  useIndicatorScreens,
} from '#features/indicators/indicatorScreens.ts'
import { releaseAll } from '#packages/core/lifetime/Owner.ts'
import { CHART_PATH, openPage } from './phoneRoutes.ts'

const INDICATOR_PATH = '/indicator'

/**
 * The indicator picker is a page here. It counts as open while that page shows, so that a window which grows into a
 * desktop's has it open too, with whatever script is being written.
 */
export function useIndicatorPage(path: string): void {
  useEffect(() => {
    const isOpen = () => useIndicatorScreens.getState().isPickerOpen
    const follow = () => isOpen() && openPage(INDICATOR_PATH)
    follow()
    return releaseAll(useIndicatorScreens.subscribe(follow), returnAfterSettings())
  }, [])
  useEffect(() => {
    const { isPickerOpen } = useIndicatorScreens.getState()
    if (path === INDICATOR_PATH && !isPickerOpen) openIndicatorPicker()
    if (path !== INDICATOR_PATH && isPickerOpen) closeIndicatorPicker()
  }, [path])
}

/** Settings lie over the chart that they change. When the list has opened them, closing them leads back to it. */
function returnAfterSettings() {
  let cameFromList = false
  function follow(): void {
    const isEditing = !!useIndicatorScreens.getState().editing || useOpenAnalysis.getState().type !== null
    if (isEditing && location.pathname === INDICATOR_PATH) {
      cameFromList = true
      openShellPath(CHART_PATH, { replace: true })
    } else if (!isEditing && cameFromList) {
      cameFromList = false
      // A question about the indicator leads to the agent instead.
      if (settledShellPath() === CHART_PATH) openShellPath(INDICATOR_PATH, { replace: true })
      else useIndicatorScreens.setState({ leftList: undefined })
    }
  }
  return releaseAll(useIndicatorScreens.subscribe(follow), useOpenAnalysis.subscribe(follow))
}
