/*
 * Shows the tools and properties of the selected drawing, floating in the chart or, where a dock
 * slot exists, inside that slot. Both forms are put together from the same quick tools, recent
 * texts and properties. They share the editor's view store: `isExpanded` opens the properties and
 * `offersTexts` the recent texts, whichever component sets them. Edits go to the drawing manager,
 * and the press they belong to is marked there as one gesture.
 */
import { Check, Copy, Eye, EyeOff, GripVertical, Lock, LockOpen, SlidersHorizontal, Trash2, Type } from 'lucide-react'
import { use, useEffect, useMemo, useState, type ReactNode } from 'react'
import { createPortal } from 'react-dom'
import { useStore } from 'zustand'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { CloseIcon, Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { useGestureHandlers } from '#app/kit/interaction/useGestureHandlers.ts'
import { MobileDockSlotContext } from '#app/kit/interaction/MobileDockSlotContext.ts'
import { LateBoundary } from '#app/kit/loading/LateBoundary.tsx'
import { BottomSheet } from '#app/kit/sheet/BottomSheet.tsx'
import { TabList } from '#app/kit/tabs/TabList.tsx'
import { Tab, TabPanel, Tabs } from '#app/kit/tabs/Tabs.tsx'
import { drawingToolLabelKey } from '#chart/drawings/catalogue/drawingToolCatalog.ts'
import { supportsInlineText } from '#chart/host/drawings/text/inlineEditorGeometry.ts'
import { recentTextsOf, summarizeText } from '#chart/host/drawings/text/recentTexts.ts'
import { askParts } from '#chart/host/askParts.ts'
import { useUsesSheets } from '#chart/host/useUsesSheets.ts'
import type { DrawingEditor } from '#chart/host/drawings/DrawingEditor.ts'
import { isPointerTool } from '#packages/core/drawings/DrawingRecord.ts'
import { listen } from '#packages/core/lifetime/listen.ts'
import { releaseAll } from '#packages/core/lifetime/Owner.ts'
import { useDrawingsStore } from '#state/drawings/DrawingsStore.ts'
import { QuickButton, type SectionProps } from './controls.tsx'
import { lineFieldsOf } from '#chart/drawings/style/drawingColor.ts'
import { LineTools } from './lookSections.tsx'
import { SECTIONS, tabsOf, type PanelTab } from './sections.ts'
import { usePanelPlace } from './usePanelPlace.ts'
import './DrawingPropertiesPanel.css'

/** The selected drawing's quick tools, which open into all its properties. */
export function DrawingPropertiesPanel(section: SectionProps) {
  // The slot comes from context. A portal moves only the DOM nodes, so context and React events
  // still follow the component tree of the chart.
  const dock = use(MobileDockSlotContext)
  return dock ? createPortal(<DockedTools {...section} />, dock) : <FloatingTools {...section} />
}

/** They float in the chart, clear of the drawing. */
function FloatingTools({ editor, drawing }: SectionProps) {
  const { t } = useI18n()
  // Reads the whole view rather than single fields, so a new `revision` re-renders this component
  // too. The drawing changes in place, and its unchanged reference would not do that.
  const { isDragging, isExpanded, textEdit } = useStore(editor.view)
  // The next drawing's points may lie under the tools. A text in the making still needs the texts that they offer.
  const isPlacing = useDrawingsStore((state) => !isPointerTool(state.currentTool)) && !textEdit
  const usesSheets = useUsesSheets()
  const gestures = useGestures(editor)
  // The second argument is a string so that it compares by value across renders: 'true,true'
  // during a drag, 'false,true' after it and 'false,false' while a text is being edited. An array
  // would be a new value at every render.
  const { panelRef, startDrag } = usePanelPlace(drawing, [isDragging, !textEdit].join())
  const name = t(drawingToolLabelKey(drawing.type))
  // The name takes the room that the line's tools have in other drawings.
  const showsName = isExpanded && !usesSheets && lineFieldsOf(drawing).length === 0
  return (
    <div
      ref={panelRef}
      className="drawing-panel"
      role="group"
      aria-label={t('chartUi.drawing.panel', { name })}
      data-dragging={isDragging}
      data-placing={isPlacing}
      {...gestures}
    >
      <div className="drawing-panel__tools">
        <span className="drawing-panel__grip" onPointerDown={startDrag}>
          <Icon icon={GripVertical} size="sm" />
        </span>
        <QuickTools editor={editor} drawing={drawing}>
          {showsName && <span className="drawing-panel__name">{name}</span>}
        </QuickTools>
      </div>
      <TextPicks editor={editor} drawing={drawing} />
      <AllProperties editor={editor} drawing={drawing} />
    </div>
  )
}

/** They stand below a phone's chart, where the thumb is and no candle. */
function DockedTools({ editor, drawing }: SectionProps) {
  const { t } = useI18n()
  const gestures = useGestures(editor)
  const name = t(drawingToolLabelKey(drawing.type))
  // Done has no closing logic of its own. It clears the selection, the editor's followSelection
  // then sets `drawing` to null and `isExpanded` to false, and ChartDrawings stops rendering the
  // panel.
  return (
    <div
      className="drawing-panel drawing-panel--docked"
      role="group"
      aria-label={t('chartUi.drawing.panel', { name })}
      {...gestures}
    >
      <TextPicks editor={editor} drawing={drawing} />
      <div className="drawing-panel__tools">
        <QuickTools editor={editor} drawing={drawing} />
        <QuickButton
          icon={Check}
          label={t('miscUi.overlay.sheetDone')}
          onClick={() => editor.manager.selectDrawing(null)}
        />
      </div>
      <AllProperties editor={editor} drawing={drawing} />
    </div>
  )
}

/** Makes each press in the panel one undo step. A press elsewhere ends it, or a later edit of the agent would join it. */
function useGestures({ manager }: DrawingEditor) {
  // Capturing at the window runs before the handlers inside the panel, so a press there first ends
  // the previous gesture and then begins its own. While bubbling, the listener would run last and
  // end the gesture just begun. The cleanup ends it as well, so that no gesture stays open once
  // the panel is gone.
  useEffect(
    () => releaseAll(listen(window, 'pointerdown', manager.endGesture, { capture: true }), manager.endGesture),
    [manager],
  )
  // beginGesture and endGesture are handed over without their manager, so they must keep working
  // when called on their own.
  return useGestureHandlers(manager.beginGesture)
}

function QuickTools({ editor, drawing, children }: SectionProps & { children?: ReactNode }) {
  const { t } = useI18n()
  const isExpanded = useStore(editor.view, (view) => view.isExpanded)
  const usesSheets = useUsesSheets()
  const { manager } = editor
  // The buttons send the opposite of what was last rendered, such as `!locked`, rather than asking
  // the manager to toggle. The text button is disabled for a locked drawing because the editor's
  // `open` would show the properties instead of a text field.
  const { id, type, locked } = drawing
  // There may be no ask button, in which case the row is drawn without it and without its loading
  // boundary.
  const { Drawing: AskButton } = askParts()
  return (
    <>
      <LineTools editor={editor} drawing={drawing} />
      {children}
      {supportsInlineText(type) && (
        <QuickButton
          icon={Type}
          label={t('chartUi.drawing.editText')}
          disabled={locked}
          onClick={() => editor.open(id)}
        />
      )}
      {/* A phone has room for all tools in one line only while the question's words stay out of it. */}
      {AskButton && (
        <LateBoundary screen={AskButton}>
          <AskButton drawing={drawing} {...(usesSheets && { look: 'mark' })} />
        </LateBoundary>
      )}
      <span className="drawing-panel__line" />
      <QuickButton
        icon={locked ? Lock : LockOpen}
        label={t('chartUi.drawing.lock')}
        aria-pressed={locked}
        onClick={() => manager.setLockedById(id, !locked)}
      />
      <QuickButton icon={Trash2} label={t('chartUi.drawing.delete')} onClick={() => manager.deleteById(id)} />
      <QuickButton
        icon={SlidersHorizontal}
        label={t('chartUi.drawing.properties')}
        aria-expanded={isExpanded}
        onClick={() => editor.view.setState({ isExpanded: !isExpanded })}
      />
    </>
  )
}

function AllProperties({ editor, drawing }: SectionProps) {
  const { t } = useI18n()
  const isExpanded = useStore(editor.view, (view) => view.isExpanded)
  // This only creates the element. Properties does not run until one of the branches below puts it
  // on the screen.
  const properties = <Properties editor={editor} drawing={drawing} />
  // The hook sits in the condition but is called at every render, since nothing returns before it.
  // Without sheets, collapsing removes Properties together with its chosen tab, so it opens on the
  // first choice again.
  if (!useUsesSheets()) return isExpanded && properties
  // The sheet stays in the tree and follows `isExpanded`. Closing it writes the same flag that the
  // quick tools toggle, so their button and the sheet agree.
  return (
    <BottomSheet
      open={isExpanded}
      onClose={() => editor.view.setState({ isExpanded: false })}
      title={t(drawingToolLabelKey(drawing.type))}
      density="compact"
      maxHeight={0.6}
      noPadding
    >
      {properties}
    </BottomSheet>
  )
}

function Properties({ editor, drawing }: SectionProps) {
  const { t } = useI18n()
  const tabs = tabsOf(drawing)
  // The choice lasts as long as this component. ChartDrawings keys the panel by the drawing's id,
  // so selecting another drawing starts from 'style' again.
  const [chosen, setTab] = useState<PanelTab>('style')
  // The tabs depend on the drawing, and the chosen one may not be among them; the first then
  // shows. The choice itself is kept and counts again if its tab comes back. tabsOf must return at
  // least one tab.
  const tab = tabs.includes(chosen) ? chosen : tabs[0]!
  const { manager } = editor
  const { id, visible } = drawing
  // Sections are keyed by their row in the whole SECTIONS table, not by their place among those
  // shown. If row 1 appears between rows 0 and 2, row 2 keeps its key and its state. A section
  // without `when` shows for every drawing. duplicateSelected is passed as the click handler
  // itself, so it must work without its manager as `this`.
  return (
    <Tabs value={tab} onValueChange={setTab} className="drawing-properties">
      <TabList aria-label={t('chartUi.drawing.properties')}>
        {tabs.map((name) => (
          <Tab key={name} value={name}>
            {t(`chartUi.drawing.tabs.${name}`)}
          </Tab>
        ))}
      </TabList>
      {tabs.map((name) => (
        <TabPanel key={name} value={name} unmountWhenInactive className="drawing-properties__page">
          {SECTIONS.map(
            ({ tab: home, when, Section }, row) =>
              home === name && (when?.(drawing) ?? true) && <Section key={row} editor={editor} drawing={drawing} />,
          )}
        </TabPanel>
      ))}
      <div className="drawing-properties__actions">
        <Button variant="ghost" icon={<Icon icon={Copy} />} onClick={manager.duplicateSelected}>
          {t('chartUi.drawing.duplicate')}
        </Button>
        <Button
          variant="ghost"
          icon={<Icon icon={visible ? EyeOff : Eye} />}
          onClick={() => manager.setVisibleById(id, !visible)}
        >
          {t(visible ? 'chartUi.drawing.hide' : 'chartUi.drawing.show')}
        </Button>
      </div>
    </Tabs>
  )
}

/** A press on these leaves an open editor its focus, so that a pick can stand in for what was typed. */
function TextPicks({ editor, drawing }: SectionProps) {
  const { t } = useI18n()
  const isOffered = useStore(editor.view, (view) => view.offersTexts)
  // The list is read when the offer begins and then held, so other renders do not reorder the
  // buttons under the pointer. While nothing is offered, the recent texts are not read at all.
  const texts = useMemo(() => (isOffered ? recentTextsOf(drawing.type) : []), [isOffered, drawing.type])
  // With no recent texts the whole group is left out, its close button included, even though
  // `offersTexts` may still be true.
  if (texts.length === 0) return null
  // The label is a summary, but a click passes on the full text. The editor's setText closes an
  // open text editor with it in place of the typed words, or else updates the drawing directly,
  // and then withdraws the offer. The texts serve as keys, so the list must hold no duplicates.
  return (
    <div
      className="drawing-panel__picks"
      role="group"
      aria-label={t('chartUi.drawing.recentTexts')}
      data-keeps-text-open
      onMouseDown={(event) => event.preventDefault()}
    >
      {texts.map((text) => (
        <Button key={text} variant="secondary" size="xs" onClick={() => editor.setText(drawing, text)}>
          {summarizeText(text)}
        </Button>
      ))}
      <IconButton
        size="xs"
        icon={<CloseIcon size="sm" />}
        aria-label={t('common.close')}
        onClick={() => editor.view.setState({ offersTexts: false })}
      />
    </div>
  )
}
