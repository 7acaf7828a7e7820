/*
 * Builds the phone's chart page: a header, the chart grid with the docks below it, and two sheets.
 * Local state opens the "more" sheet, while the mobile shell store decides whether the market
 * sheet is open and whether the page is turned. `PanePagesContext` supplies the panes that the
 * "more" sheet lists as pages. The commands write to the store or open a route, so nothing is
 * handed back to this page directly. For each shown dock an invisible component watches for its
 * opening and calls `openChart`.
 */
import { ClipboardCheck, Ellipsis, RectangleHorizontal, RectangleVertical } from 'lucide-react'
import { use, useEffect, useEffectEvent, useState, type ComponentProps } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { LateBoundary } from '#app/kit/loading/LateBoundary.tsx'
import { useMobileViewport } from '#app/platform/phone/useMobileViewport.ts'
import type { MobileMarketSheet } from '#features/market-view/MobileMarketView.tsx'
import { PaneErrorBoundary } from '#workbench/controls/PaneErrorBoundary.tsx'
import { ChartGrid } from '#workbench/grid/ChartGrid.tsx'
import { lazyScreen, type Screen } from '#workbench/places/lazyScreen.tsx'
import { PLACES } from '#workbench/places/places.ts'
import type { CommandRow, DockRow, PaneRow, PhoneScreenProps } from '#workbench/places/rows.ts'
import { useShownRows } from '#workbench/places/useShownRows.ts'
import { Docks } from '#workbench/shell/Docks.tsx'
import { MoreSheet } from '#workbench/shell/narrow/MoreSheet.tsx'
import { NarrowHeader } from '#workbench/shell/narrow/NarrowFrame.tsx'
import { openMarketView, openPage, pageOfPane, PanePagesContext, REVIEW_PATH } from './phoneRoutes.ts'
import { useMobileShellStore } from './useMobileShellStore.ts'

const MARKET_VIEW: Screen<ComponentProps<typeof MobileMarketSheet>> = lazyScreen(
  () => import('#features/market-view/MobileMarketView.tsx'),
  'MobileMarketSheet',
  'rightPanel.market.title',
)

const TURN_PAGE: CommandRow = {
  id: 'landscape',
  group: 'canvas',
  moreGroup: 'chart',
  labelKey: 'shellUi.mobileShell.turnPage',
  icon: RectangleHorizontal,
  // `ChartTab` reads this flag back as `isTurned`, and then shows the header button that clears
  // it.
  run: () => useMobileShellStore.setState({ forcedLandscape: true }),
}

const REVIEW: CommandRow = {
  id: 'review',
  group: 'study',
  moreGroup: 'study',
  labelKey: 'reviewFlow.panel.dailyReview',
  icon: ClipboardCheck,
  leadsOn: true,
  run: () => openPage(REVIEW_PATH),
}

/** The one chart of a phone, between two bars. */
export function ChartTab({ openChart }: PhoneScreenProps) {
  const { t } = useI18n()
  const [showsMore, setShowsMore] = useState(false)
  const isTurned = useMobileShellStore((state) => state.forcedLandscape)
  const { isLandscape } = useMobileViewport()
  // The panes keep the order of the context, and the review follows them. `TURN_PAGE` goes in
  // front, but not while the page is turned or the viewport is already landscape.
  const pages = [...use(PanePagesContext).map(commandOfPane), REVIEW]
  return (
    <>
      <NarrowHeader places={PLACES} onPricePress={openMarketView}>
        {isTurned && (
          <IconButton
            icon={<Icon icon={RectangleVertical} size="lg" />}
            aria-label={t('shellUi.mobileShell.standUp')}
            onClick={() => useMobileShellStore.setState({ forcedLandscape: false })}
          />
        )}
        <IconButton
          icon={<Icon icon={Ellipsis} size="lg" />}
          aria-label={t('chrome.more')}
          aria-haspopup="dialog"
          aria-expanded={showsMore}
          data-guide-target="more-btn"
          onClick={() => setShowsMore(true)}
        />
      </NarrowHeader>
      <div className="workbench__body">
        <div className="workbench__center">
          <main className="workbench__charts">
            <ChartGrid />
          </main>
          <Docks rows={PLACES.docks} side="bottom" />
        </div>
      </div>
      <MarketView />
      <MoreSheet
        places={PLACES}
        open={showsMore}
        onClose={() => setShowsMore(false)}
        pages={isLandscape || isTurned ? pages : [TURN_PAGE, ...pages]}
      />
      {useShownRows(PLACES.docks).map((row) => (
        <DockOpening key={row.id} row={row} onOpen={openChart} />
      ))}
    </>
  )
}

function MarketView() {
  const isOpen = useMobileShellStore((state) => state.openSheet === 'market')
  const isFull = useMobileShellStore((state) => state.isMarketFull)
  const close = () => useMobileShellStore.getState().setOpenSheet(null)
  // This return has to stay below the hooks, which must run in the same order on each render.
  // While the sheet is closed, its lazy component is not rendered at all.
  if (!isOpen) return null
  return (
    <PaneErrorBoundary pane="market-view">
      <LateBoundary screen={MARKET_VIEW}>
        <MARKET_VIEW.Component
          open
          onClose={close}
          isFull={isFull}
          onFullChange={(isMarketFull) => useMobileShellStore.setState({ isMarketFull })}
        />
      </LateBoundary>
    </PaneErrorBoundary>
  )
}

/** A dock lies under the chart. Whoever opens it from another page wants to see it. */
function DockOpening({ row: { useIsOpen = useNever }, onOpen }: { row: DockRow; onOpen: () => void }) {
  // `useIsOpen` is a hook that comes from the row, so each row needs a component of its own, and a
  // row must not gain or lose the hook while it is mounted.
  const isOpen = useIsOpen()
  // Calls the newest `onOpen` without making it a dependency. Otherwise a new callback would run
  // the effect again and send the user back to the chart while a dock merely stays open.
  const showChart = useEffectEvent(onOpen)
  useEffect(() => {
    // This also runs on mount, so a dock that is already open then calls `onOpen` too. Closing a
    // dock does nothing.
    if (isOpen) showChart()
  }, [isOpen])
  return null
}

/**
 * Stands in for a row without `useIsOpen`, whose dock then never counts as opened.
 */
const useNever = () => false

/**
 * The order of the spread matters: a row's own `moreGroup` replaces 'markets', while `run` comes
 * last and replaces one that the row may bring.
 */
function commandOfPane(row: PaneRow): CommandRow {
  return { moreGroup: 'markets', ...row, run: () => openPage(pageOfPane(row).path) }
}
