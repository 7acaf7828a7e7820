import { useEffect, useLayoutEffect, type CSSProperties, type ReactNode } from 'react'
import { LateBoundary } from '#app/kit/loading/LateBoundary.tsx'
import { lazyWithRetry } from '#app/kit/loading/lazyWithRetry.tsx'
import { NARROW_WINDOW } from '#app/platform/device/viewportLayout.ts'
import { loadFirstInLine, useIsPastFirstBars } from '#chart/host/firstBars.ts'
import { isDesktopHost } from '#services/config/shell.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { useMediaQueryMatch } from '#app/platform/device/useMediaQueryMatch.ts'
import { ChartGrid } from '#workbench/grid/ChartGrid.tsx'
import { DRAWING_TOOLBAR, WATCHLIST_PANE } from '#workbench/places/firstScreens.ts'
import { FrameContext } from '#workbench/places/useShownRows.ts'
import { readSidePanelWidth, SIDE_PANEL_WIDTH } from '#workbench/right-panel/useSidePanelResize.ts'
import type { FramePart } from './Frame.tsx'
import { holdEarlyKeys } from './holdEarlyKeys.ts'
import '#workbench/right-panel/RightPanel.css'
import '#workbench/status-bar/StatusBar.css'
import '#workbench/title-bar/TitleBar.css'
import '#workbench/toolbar/TopToolbar.css'
import './MainLayout.css'
import './narrow/NarrowFrame.css'

const Frame = lazyWithRetry(
  () => import('./Frame.tsx'),
  'Frame',
  { displayKey: 'miscUi.appShell.workspace' },
  { texts: 'frame' },
)

/**
 * The workbench: the charts, and the places of the frame around them. The frame's own code loads after the first bars.
 * Until then its strips are empty, in the size that they will have, so that no chart moves. In a narrow window they are
 * other ones, while the active chart stays mounted. A phone has a shell of its own.
 */
export function MainLayout() {
  const isNarrow = useMediaQueryMatch(NARROW_WINDOW)
  const mayLoad = useIsPastFirstBars()
  const hasFrame = Frame.useIsReady(mayLoad)
  // In a layout effect, which comes before the charts' effects, so that the frame stands before their legends in the line.
  useLayoutEffect(() => loadFirstInLine(() => loadFrame(isNarrow)), [isNarrow])
  useEffect(() => (hasFrame ? undefined : holdEarlyKeys()), [hasFrame])
  const show = (part: FramePart, emptyStrips?: ReactNode) => (
    <LateBoundary screen={Frame} mayLoad={mayLoad} fallback={emptyStrips}>
      <Frame part={part} isNarrow={isNarrow} />
    </LateBoundary>
  )
  return (
    <FrameContext value={isNarrow ? 'narrow' : 'wide'}>
      <div className="workbench" data-narrow={isNarrow || undefined}>
        {show('top', <EmptyBars isNarrow={isNarrow} />)}
        <div className="workbench__body">
          {show('left', !isNarrow && <div className="dock dock--left" />)}
          <div className="workbench__center">
            <main className="workbench__charts">
              <ChartGrid />
            </main>
            {show('below')}
          </div>
          {show('right', !isNarrow && <EmptyRightPanel />)}
        </div>
        {show('bottom', <div className={isNarrow ? 'bottom-bar' : 'status-bar'} />)}
      </div>
      {show('unseen')}
    </FrameContext>
  )
}

function loadFrame(isNarrow: boolean): void {
  Frame.preload()
  if (isNarrow) return
  DRAWING_TOOLBAR.preload()
  const { rightPanelVisible, rightPanelCollapsed, rightPanelActiveTab } = useAppStore.getState()
  if (rightPanelVisible && !rightPanelCollapsed && rightPanelActiveTab === 'watchlist') WATCHLIST_PANE.preload()
}

function EmptyBars({ isNarrow }: { isNarrow: boolean }) {
  return (
    <>
      {(isDesktopHost() || !isNarrow) && <div className="title-bar" />}
      {isNarrow ? (
        <div className="narrow-header">
          <div className="narrow-header__headline" />
          <div className="narrow-header__tools" />
        </div>
      ) : (
        <div className="top-toolbar" />
      )}
    </>
  )
}

function EmptyRightPanel() {
  const isOpen = useAppStore((state) => state.rightPanelVisible && !state.rightPanelCollapsed)
  const width = { [SIDE_PANEL_WIDTH]: `${readSidePanelWidth()}px` } as CSSProperties
  return (
    <>
      <div className="rail" />
      {isOpen && <div className="right-panel" style={width} />}
    </>
  )
}
