import { useEffect, type ReactNode } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { OutlastedByDialogs } from '#app/kit/dialog/OutlastedByDialogs.tsx'
import { focusActiveChart } from '#chart/host/useChartStop.ts'
import { isDesktopHost } from '#services/config/shell.ts'
import { PLACES } from '#workbench/places/places.ts'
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

/** A place around the charts. Those of `unseen` take no room: dialogs, commands and duties. */
export type FramePart = 'top' | 'left' | 'below' | 'right' | 'bottom' | 'unseen'

interface FrameProps {
  part: FramePart
  isNarrow: boolean
}

const PARTS: Record<FramePart, (props: { isNarrow: boolean }) => ReactNode> = {
  top: Top,
  left: () => <Docks rows={PLACES.docks} side="left" />,
  below: () => <Docks rows={PLACES.docks} side="bottom" />,
  right: ({ isNarrow }) => (
    <OutlastedByDialogs isShown={!isNarrow}>
      <RightPanel rows={PLACES.rail} />
    </OutlastedByDialogs>
  ),
  bottom: Bottom,
  unseen: Unseen,
}

/**
 * The frame around the charts, of which `MainLayout` shows each part in its place. It names no feature, and shows what
 * the tables of `places/` hold. In a narrow window the same rows fold into another frame.
 */
export function Frame({ part, isNarrow }: FrameProps) {
  const Part = PARTS[part]
  return <Part isNarrow={isNarrow} />
}

function Top({ isNarrow }: { isNarrow: boolean }) {
  return (
    <>
      {!isNarrow && <SkipButton />}
      {isDesktopHost() ? (
        <TitleBar actions={isNarrow ? [] : PLACES.titleActions} />
      ) : (
        !isNarrow && <WebAppHeader actions={PLACES.titleActions} />
      )}
      {isNarrow ? <NarrowHeader places={PLACES} /> : <TopToolbar rows={PLACES.toolbar} />}
    </>
  )
}

function Bottom({ isNarrow }: { isNarrow: boolean }) {
  return (
    <>
      <OutlastedByDialogs isShown={isNarrow}>
        <NarrowPane rows={PLACES.rail} />
      </OutlastedByDialogs>
      {isNarrow ? <BottomBar places={PLACES} /> : <StatusBar items={PLACES.statusItems} />}
    </>
  )
}

function Unseen({ isNarrow }: { isNarrow: boolean }) {
  useEffect(() => followTabRequests(PLACES.rail, { isNarrow }), [isNarrow])
  useEffect(() => offerPanesToAgent(PLACES.rail, { isNarrow }), [isNarrow])
  return (
    <>
      <GlobalModals rows={PLACES.modals} />
      <Duties {...PLACES} />
    </>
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
