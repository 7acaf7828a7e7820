import { useEffect } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { NARROW_WINDOW } from '#app/platform/device/viewportLayout.ts'
import { focusActiveChart } from '#chart/host/useChartStop.ts'
import { isDesktopHost } from '#services/config/shell.ts'
import { useMediaQueryMatch } from '#workbench/controls/useMediaQueryMatch.ts'
import { ChartGrid } from '#workbench/grid/ChartGrid.tsx'
import { PLACES, type Places } from '#workbench/places/places.ts'
import { FrameContext } from '#workbench/places/useShownRows.ts'
import { offerPanesToAgent } from '#workbench/right-panel/agentPanels.ts'
import { RightPanel } from '#workbench/right-panel/RightPanel.tsx'
import { followTabRequests } from '#workbench/right-panel/rightPanelCommands.ts'
import { StatusBar } from '#workbench/status-bar/StatusBar.tsx'
import { TitleBar, WebAppHeader } from '#workbench/title-bar/TitleBar.tsx'
import { TopToolbar } from '#workbench/toolbar/TopToolbar.tsx'
import { Docks } from './Docks.tsx'
import { Duties } from './Duties.tsx'
import { GlobalModals } from './GlobalModals.tsx'
import { BottomBar, NarrowHeader, NarrowPane } from './narrow/NarrowFrame.tsx'
import './MainLayout.css'

/**
 * The workbench: the frame around the charts. It names no feature, and shows what the tables of `places/` hold. In a
 * narrow window the same rows fold into another frame, while the active chart stays mounted. A phone has a shell of its own.
 */
export function MainLayout({ places = PLACES }: { places?: Places }) {
  const isNarrow = useMediaQueryMatch(NARROW_WINDOW)
  useEffect(() => followTabRequests(places.rail, { isNarrow }), [places, isNarrow])
  useEffect(() => offerPanesToAgent(places.rail, { isNarrow }), [places, isNarrow])
  return (
    <FrameContext value={isNarrow ? 'narrow' : 'wide'}>
      <div className="workbench" data-narrow={isNarrow || undefined}>
        {!isNarrow && <SkipButton />}
        {isDesktopHost() ? (
          <TitleBar actions={isNarrow ? [] : places.titleActions} />
        ) : (
          !isNarrow && <WebAppHeader actions={places.titleActions} />
        )}
        {isNarrow ? <NarrowHeader places={places} /> : <TopToolbar rows={places.toolbar} />}
        <div className="workbench__body">
          <Docks rows={places.docks} side="left" />
          <div className="workbench__center">
            <main className="workbench__charts">
              <ChartGrid />
            </main>
            <Docks rows={places.docks} side="bottom" />
          </div>
          {!isNarrow && <RightPanel rows={places.rail} />}
        </div>
        {isNarrow && <NarrowPane rows={places.rail} />}
        {isNarrow ? <BottomBar places={places} /> : <StatusBar items={places.statusItems} />}
      </div>
      <GlobalModals rows={places.modals} />
      <Duties {...places} />
    </FrameContext>
  )
}

/** The first tab stop. It spares the keyboard the two bars above the charts. */
function SkipButton() {
  const { t } = useI18n()
  return (
    <Button className="skip-button" onClick={focusActiveChart}>
      {t('chrome.skipToChart')}
    </Button>
  )
}
