/*
 * Shows the active chart's drawings and the saved compositions as two tabs, either in a floating
 * panel or bare for a caller that brings its own container. The panel part handles placement,
 * dragging and the count beside the title, and renders into the document body through a portal.
 * The tabs part takes no props and keeps only which tab is selected, so it works the same in both
 * places.
 */
import { useState, type RefObject } from 'react'
import { createPortal } from 'react-dom'
import { useI18n } from '#app/i18n/useI18n.ts'
import { FloatingPanel } from '#app/kit/dialog/FloatingPanel.tsx'
import { useFloatingPanel } from '#app/kit/interaction/usePanelDrag.ts'
import { TabList } from '#app/kit/tabs/TabList.tsx'
import { Tab, TabPanel, Tabs } from '#app/kit/tabs/Tabs.tsx'
import { useActiveDrawings } from '#chart/host/drawings/commands/activeDrawings.ts'
import { DrawingCompositionsPanel } from './DrawingCompositionsPanel.tsx'
import { DrawingObjectList } from './DrawingObjectList.tsx'
import { measurePanel } from '#app/kit/interaction/panelPlacement.ts'
import './DrawingObjectsPanel.css'

/**
 * In pixels, and used on both axes: to the right of the bar's right edge and down from its top
 * edge.
 */
const GAP_PX = 8

/** What is drawn on the active chart, and the saved compositions. It opens beside the bar, and can be dragged. */
export function DrawingObjectsPanel({
  barRef,
  onClose,
}: {
  barRef: RefObject<HTMLElement | null>
  onClose: () => void
}) {
  const { t } = useI18n()
  const count = useActiveDrawings((active) => active.count)
  const { panelRef, dragStyle, handleDragStart } = useFloatingPanel(true, onClose, {
    // Without a mounted bar the result is null and no position is proposed. A bar with its right
    // edge at 48 and its top at 100 gives x 56 and y 108.
    resolveInitialPosition() {
      const bar = barRef.current && measurePanel(barRef.current)
      return bar && { x: bar.right + GAP_PX, y: bar.top + GAP_PX }
    },
  })
  return createPortal(
    <FloatingPanel
      ref={panelRef}
      className="drawing-objects-panel"
      style={dragStyle}
      title={t('configUi.drawing.manager.title')}
      count={count}
      onGrab={handleDragStart}
      onClose={onClose}
    >
      <DrawingObjectsTabs />
    </FloatingPanel>,
    document.body,
  )
}

/** The panel's content, which a narrow window shows in a sheet. */
export function DrawingObjectsTabs() {
  const { t } = useI18n()
  // Held here, above both pages, so that applying a composition can switch back to the objects. An
  // inactive page is unmounted, so component state inside it does not survive a change of tab.
  const [tab, setTab] = useState('objects')
  return (
    <Tabs value={tab} onValueChange={setTab} className="drawing-objects" data-sheet-no-drag>
      <TabList aria-label={t('configUi.drawing.manager.title')}>
        <Tab value="objects">{t('configUi.drawing.manager.objectsTab')}</Tab>
        <Tab value="compositions">{t('configUi.drawing.manager.compositionsTab')}</Tab>
      </TabList>
      <TabPanel value="objects" unmountWhenInactive className="drawing-objects__page">
        <DrawingObjectList />
      </TabPanel>
      <TabPanel value="compositions" unmountWhenInactive className="drawing-objects__page">
        <DrawingCompositionsPanel onApplied={() => setTab('objects')} />
      </TabPanel>
    </Tabs>
  )
}
