/*
 * Shows what is known about one instrument as a switchable set of scenes, each a stack of
 * collapsible panels, except for order flow, which has a screen of its own. Quotes travel through
 * a context around the memoized view instead of through its props, so a price change passes the
 * view by and reaches just the context's readers. The view completes the instrument, derives the
 * shown scene and its panels from it, and hands it down by a second context. Panels mount only
 * while the tab is visible, their section is open and the lookup they wait for is done.
 */
import { ChevronDown, ChevronRight, ChevronsDownUp, ChevronsUpDown, Lock, Search } from 'lucide-react'
import { memo, useEffect, useState, type UIEvent } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { LateBoundary } from '#app/kit/loading/LateBoundary.tsx'
import { lazyWithRetry } from '#app/kit/loading/lazyWithRetry.tsx'
import { Skeleton } from '#app/kit/status/placeholders/Skeleton.tsx'
import { EmptyState } from '#app/kit/status/states/EmptyState.tsx'
import { TabList } from '#app/kit/tabs/TabList.tsx'
import { Tab, Tabs } from '#app/kit/tabs/Tabs.tsx'
import { useIsResting } from '#app/kit/useIsResting.ts'
import { useMarketDataStatus } from '#market-data/freshness/useMarketDataStatus.ts'
import { symbolCodeKey } from '#packages/core/instruments/canonicalSymbolKey.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { hiddenReasonKey, isReplayed } from '#state/workspace/replay/replaySlice.ts'
import { recordFirstRunAction } from '#state/workspace/workspaceEvents.ts'
import { MarketHero } from './MarketHero.tsx'
import { MarketInstrumentContext, useCompleteInstrument } from './MarketInstrument.ts'
import { MARKET_PANELS, type PanelKey } from './marketPanels.tsx'
import { MarketQuoteContext, type MarketQuote } from './MarketQuoteContext.ts'
import { ORDER_FLOW, shownSceneOf, useMarketScenes } from './marketScenes.ts'
import { FundamentalLoading } from './panelParts.tsx'
import { PanelChoicesContext } from './usePanelChoice.ts'
import './MarketTab.css'

/** What the screen with a head of its own has shown above. */
const HEAD_FIGURES: readonly PanelKey[] = ['market', 'details']

/**
 * Created once at module level: a lazy component made during a render would be a new type each
 * time and would remount the whole screen.
 */
const OrderFlowTab = lazyWithRetry(() => import('#features/order-flow/OrderFlowTab.tsx'), 'OrderFlowTab', {
  displayKey: 'panelExtras.orderFlow.title',
})

/**
 * Whatever is not one of the three props below is gathered into `quote` and goes to the context,
 * so a field added to MarketQuote needs no change here.
 */
interface MarketTabProps extends MarketQuote {
  currentSymbol: StockInfo | null
  /** A hidden tab loads nothing. */
  visible?: boolean
  /** False where name and price stand above it already. */
  hasHead?: boolean
}

/** The market tab of the workbench, which follows the active chart. */
export function MarketPane() {
  return <MarketTab {...useMarketDataStatus()} />
}

/** All that is known about an instrument. */
export function MarketTab({ currentSymbol, visible = true, hasHead = true, ...quote }: MarketTabProps) {
  const { t } = useI18n()
  const isInReplay = useAppStore((state) => isReplayed(state, currentSymbol))
  // Read on every render, even when no replay hides the tab, because hooks may not be called
  // conditionally. For the same reason all hooks come before the early return below.
  const hiddenKey = useAppStore(hiddenReasonKey)
  // Replay wins over a missing symbol in the choice of icon and title: with both true, the lock
  // and the hidden reason are shown.
  if (!currentSymbol || isInReplay) {
    return (
      <div className="market-tab">
        <EmptyState
          icon={<Icon icon={isInReplay ? Lock : Search} size="lg" />}
          title={t(isInReplay ? hiddenKey : 'rightPanel.market.emptyTitle')}
        />
      </div>
    )
  }
  // `quote` is a new object on each render, so readers of the context render again each time.
  // InstrumentView is skipped as long as `stock` is the same object and both flags are unchanged;
  // a prop built inline here would defeat that.
  return (
    <MarketQuoteContext value={quote}>
      <div className="market-tab">
        <InstrumentView stock={currentSymbol} visible={visible} hasHead={hasHead} />
      </div>
    </MarketQuoteContext>
  )
}

interface InstrumentViewProps {
  stock: StockInfo
  visible: boolean
  hasHead: boolean
}

/** It takes no prices, so that a new one renders no table. */
const InstrumentView = memo(function InstrumentView({ stock, visible, hasHead }: InstrumentViewProps) {
  const { t } = useI18n()
  const { activeScene, setActiveScene, collapsedPanels, toggleCollapse, setAllCollapsed } = useMarketScenes()
  // One map for the life of this view. It sits above the keyed elements below, so what is stored
  // in it outlives a change of scene or instrument, and writing to it renders nothing.
  const [panelChoices] = useState(() => new Map<string, unknown>())
  const symbolKey = symbolCodeKey(stock)
  const isResting = useIsResting(symbolKey)
  // The lookup is held back until the tab is visible and the symbol has come to rest. Until
  // `isLookedUp` is true, sections other than 'market' show a placeholder.
  const { instrument, isLookedUp } = useCompleteInstrument(stock, visible && isResting)
  const { scenes, shown } = shownSceneOf(instrument, activeScene, isLookedUp)
  const others = shown.panels.filter((key) => !HEAD_FIGURES.includes(key))
  // Without a head of its own the tab drops the panels that would repeat what stands above it. A
  // scene made up only of those keeps them, since it would otherwise be blank: ['market',
  // 'details'] leaves no others, so both stay.
  const panels = hasHead || others.length === 0 ? shown.panels : others
  const isAnyOpen = panels.some((key) => !collapsedPanels.includes(key))
  // Scenes are compared by identity, here and in the markup, so shownSceneOf has to hand back the
  // ORDER_FLOW object itself, not a copy.
  const showsFlow = visible && shown === ORDER_FLOW
  useEffect(() => {
    if (showsFlow) recordFirstRunAction('open-orderflow')
  }, [showsFlow])
  // The label, the icon and the click all follow `isAnyOpen`: with two of five panels open the
  // button offers to collapse, and with none open to expand.
  const allLabel = t(`sweepUi.marketTab.${isAnyOpen ? 'collapseAll' : 'expandAll'}`)
  // The two keys do different work. The outer one remounts the scrolling list when the scene
  // changes; the inner one remounts just the sections when the symbol changes, so the list element
  // keeps its `--reach`.
  return (
    <MarketInstrumentContext value={instrument}>
      {hasHead && <MarketHero />}
      {scenes.length > 1 && (
        <div className="market-tab__scenes">
          <Tabs value={shown.key} onValueChange={setActiveScene}>
            <TabList aria-label={t('sweepUi.marketTab.scenesAria')}>
              {scenes.map(({ key, labelKey }) => (
                <Tab key={key} value={key} hasPanel={false}>
                  {t(labelKey)}
                </Tab>
              ))}
            </TabList>
          </Tabs>
          <IconButton
            size="sm"
            icon={<Icon icon={isAnyOpen ? ChevronsDownUp : ChevronsUpDown} size="sm" />}
            aria-label={allLabel}
            title={allLabel}
            disabled={panels.length === 0}
            onClick={() => setAllCollapsed(panels, isAnyOpen)}
          />
        </div>
      )}
      {shown === ORDER_FLOW ? (
        <LateBoundary
          screen={OrderFlowTab}
          fallback={<Skeleton lines={6} className="market-tab__loading" label={t('common.loading')} />}
        >
          <OrderFlowTab currentSymbol={instrument} visible={visible && isResting} />
        </LateBoundary>
      ) : (
        <PanelChoicesContext value={panelChoices}>
          <div className="market-tab__panels" key={shown.key} onScroll={noteReach}>
            <div key={symbolKey}>
              {visible &&
                panels.map((key) => (
                  <Section
                    key={key}
                    panel={key}
                    isWaiting={!isLookedUp && key !== 'market'}
                    isCollapsed={collapsedPanels.includes(key)}
                    onToggle={() => toggleCollapse(key)}
                  />
                ))}
            </div>
          </div>
        </PanelChoicesContext>
      )}
    </MarketInstrumentContext>
  )
})

/** While the next instrument's panels load, the list stays this high, so that it keeps its place. */
function noteReach({ currentTarget: list }: UIEvent<HTMLElement>): void {
  // The lower edge of what has been scrolled into view: 300px scrolled in a 500px high list gives
  // 800px. It is written straight to the element, so scrolling causes no render.
  list.style.setProperty('--reach', `${list.scrollTop + list.clientHeight}px`)
}

interface SectionProps {
  panel: PanelKey
  /** It asks for nothing yet. */
  isWaiting: boolean
  isCollapsed: boolean
  onToggle: () => void
}

function Section({ panel, isWaiting, isCollapsed, onToggle }: SectionProps) {
  const { t } = useI18n()
  const { label, Panel } = MARKET_PANELS[panel]
  const name = t(`sweepUi.marketTab.panels.${label}`)
  // A collapsed or waiting section does not mount its Panel, so state held inside the Panel is
  // lost on collapse. `undefined` drops the data attribute altogether, where `false` would be
  // written out as "false".
  return (
    <section className="market-section" aria-label={name} data-collapsed={isCollapsed || undefined}>
      <h3>
        <button type="button" aria-expanded={!isCollapsed} onClick={onToggle}>
          {name}
          <Icon icon={isCollapsed ? ChevronRight : ChevronDown} size="sm" />
        </button>
      </h3>
      {!isCollapsed && (isWaiting ? <FundamentalLoading label={t('common.loading')} /> : <Panel />)}
    </section>
  )
}
