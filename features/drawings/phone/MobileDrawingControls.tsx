/*
 * Puts the drawing controls into one sheet: a row of actions, the magnet modes, a short grid of
 * quick tools and a button to the full catalogue. One state value decides between the tools, the
 * catalogue on top of them, and the list of objects in their place. Picking a tool from either the
 * grid or the catalogue takes the same path, which sets the tool and closes the sheet. The actions
 * read the active chart's drawings and the app history to decide what is enabled, and work through
 * the event bus, the store or the shared toolbar actions.
 */
import { ClipboardPaste, Eye, EyeOff, Layers, Lock, Pin, Redo2, Trash2, Undo2 } from 'lucide-react'
import { useState, type ComponentProps } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon, type Glyph } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { Segmented } from '#app/kit/form/choice/Segmented.tsx'
import {
  drawingToolLabelKey,
  findDrawingTool,
  uniqueDrawingTools,
} from '#chart/drawings/catalogue/drawingToolCatalog.ts'
import { useActiveDrawings } from '#chart/host/drawings/commands/activeDrawings.ts'
import { DrawingObjectsTabs } from '#features/drawings/objects/DrawingObjectsPanel.tsx'
import { deleteAllDrawings, pickTool, toggleHideAll, toggleLockAll } from '#features/drawings/toolbar/toolbarActions.ts'
import { isPointerTool, MAGNET_MODES } from '#packages/core/drawings/DrawingRecord.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { useDrawingsStore } from '#state/drawings/DrawingsStore.ts'
import { nextStep, useAppHistoryStore } from '#state/workspace/appHistory.ts'
import { BASIC_DRAWING_TOOL_TYPES } from './basicDrawingTools.ts'
import { DrawingToolGrid } from './DrawingToolGrid.tsx'
import { MobileDrawingCatalogSheet } from './MobileDrawingCatalogSheet.tsx'
import './MobileDrawingControls.css'

/** Two rows, with the pointer. */
const QUICK_TOOL_COUNT = 7

/** All that the drawing bar offers, as the content of a sheet. Without a keyboard it is also the way to undo and redo. */
export function MobileDrawingControls({ onClose }: { onClose: () => void }) {
  const { t } = useI18n()
  const { magnetMode, setMagnetMode } = useDrawingsStore()
  const canDraw = useActiveDrawings((active) => active.canDraw)
  // Chosen once per mount, so starring a tool by a hold does not move the buttons under the
  // finger. The new choice appears the next time this component mounts.
  const [quickTools] = useState(findQuickTools)
  // One value instead of two flags, so the catalogue and the objects cannot both be open. The
  // catalogue lies over the tools, whereas the objects replace them.
  const [shows, setShows] = useState<'tools' | 'catalog' | 'objects'>('tools')
  // Also serves the catalogue, which calls its own onClose right after this. A pick there thus
  // closes the outer sheet first and then sets the view back to the tools.
  const pick = (type: string) => {
    pickTool(type)
    onClose()
  }

  // Nothing below this sets the view back, so the tools return only when the component is mounted
  // anew.
  if (shows === 'objects')
    return (
      <div className="drawing-controls--objects">
        <DrawingObjectsTabs />
      </div>
    )
  return (
    <div className="drawing-controls">
      <Actions onClose={onClose} onShowObjects={() => setShows('objects')} />
      <div className="drawing-controls__magnet">
        <span>{t('configUi.drawing.magnet')}</span>
        <Segmented
          aria-label={t('configUi.drawing.magnet')}
          value={magnetMode}
          options={MAGNET_MODES.map((mode) => ({ value: mode, label: t(`configUi.drawing.magnetModes.${mode}`) }))}
          onChange={setMagnetMode}
        />
      </div>
      {canDraw ? (
        <>
          <DrawingToolGrid tools={quickTools} onSelect={pick} />
          <Button fullWidth aria-haspopup="dialog" onClick={() => setShows('catalog')}>
            {t('shellUi.mobileDrawingCatalog.sheetTitle')}
          </Button>
        </>
      ) : (
        <p>{t('configUi.drawing.derivedAxisUnsupported')}</p>
      )}
      <MobileDrawingCatalogSheet open={shows === 'catalog'} onClose={() => setShows('tools')} onSelect={pick} />
    </div>
  )
}

function Actions({ onClose, onShowObjects }: { onClose: () => void; onShowObjects: () => void }) {
  const { t } = useI18n()
  const { currentTool, stayDrawingMode, setStayDrawingMode } = useDrawingsStore()
  const { count, areAllLocked, areAllHidden, canPaste } = useActiveDrawings()
  // The selector ignores the state it is given and asks nextStep instead. The subscription still
  // matters, as it makes the question be asked again whenever the history store changes. The
  // result is reduced to a boolean, so the row re-renders only when undo becomes possible or stops
  // being so.
  const canUndo = useAppHistoryStore(() => nextStep('undo') !== undefined)
  const canRedo = useAppHistoryStore(() => nextStep('redo') !== undefined)
  // The name of the current tool, which goes into the accessible label of the pin button.
  const label = t(drawingToolLabelKey(currentTool))
  return (
    <div className="drawing-controls__actions">
      <Action
        icon={Undo2}
        aria-label={t('configUi.drawing.undo')}
        disabled={!canUndo}
        onClick={() => eventBus.emit('drawing:undo')}
      />
      <Action
        icon={Redo2}
        aria-label={t('configUi.drawing.redo')}
        disabled={!canRedo}
        onClick={() => eventBus.emit('drawing:redo')}
      />
      {canPaste && (
        <Action
          icon={ClipboardPaste}
          aria-label={t('chartUi.contextMenu.paste')}
          onClick={() => {
            // Pasting and deleting everything close the sheet, while undo, redo, lock and hide
            // leave it open for further presses.
            eventBus.emit('drawing:paste')
            onClose()
          }}
        />
      )}
      <Action
        icon={Pin}
        aria-label={t('configUi.common.toolStayDrawingOn', { label })}
        aria-pressed={stayDrawingMode}
        disabled={isPointerTool(currentTool)}
        onClick={() => setStayDrawingMode(!stayDrawingMode)}
      />
      <Action
        icon={Lock}
        aria-label={t('configUi.drawing.lockAll')}
        aria-pressed={areAllLocked}
        disabled={count === 0}
        onClick={toggleLockAll}
      />
      <Action
        icon={areAllHidden ? EyeOff : Eye}
        aria-label={t('chartUi.drawing.hideAll')}
        aria-pressed={areAllHidden}
        disabled={count === 0}
        onClick={toggleHideAll}
      />
      <Action
        icon={Trash2}
        aria-label={t('configUi.drawing.deleteAll')}
        disabled={count === 0}
        onClick={() => {
          // Runs before the close, as in the paste action above.
          deleteAllDrawings()
          onClose()
        }}
      />
      <Action icon={Layers} aria-label={t('configUi.drawing.manager.title')} onClick={onShowObjects} />
    </div>
  )
}

/**
 * Fixes the icon size for the whole row. The remaining props are spread last and reach the button
 * unchanged.
 */
function Action({ icon, ...button }: Omit<ComponentProps<typeof IconButton>, 'icon'> & { icon: Glyph }) {
  return <IconButton icon={<Icon icon={icon} size="lg" />} {...button} />
}

/** The pointer, which puts a tool down again, and the tools that are most likely wanted. */
function findQuickTools() {
  // A one-time read without subscription, which is enough because the result is kept as initial
  // state.
  const { favoriteTools, recentTools } = useDrawingsStore.getState()
  // The order sets the priority: starred, then recent, then basic. With ray starred and trendLine
  // and ray recent, the seven are ray, trendLine, crosshair, horizontalLine, verticalLine,
  // parallelChannel and fibRetracement.
  const tools = uniqueDrawingTools([...favoriteTools, ...recentTools, ...BASIC_DRAWING_TOOL_TYPES])
  // The pointer comes on top of the count, so there are at most eight buttons. The assertion
  // relies on the catalogue having a cursor entry; without one the grid would fail on reading its
  // type.
  return [findDrawingTool('cursor')!, ...tools.slice(0, QUICK_TOOL_COUNT)]
}
