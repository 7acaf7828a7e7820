import { useEffect } from 'react'
import { useStore } from 'zustand'
import { useAgentIndicatorNotes } from '#chart/host/commands/useAgentIndicatorNotes.ts'
import { useAiChartLayerEvents } from '#chart/host/commands/useAiChartLayerEvents.ts'
import { useHostedChart } from '#chart/host/HostedChart.ts'
import { DrawingNotices } from '#chart/host/notices/DrawingNotices.tsx'
import { useUsesSheets } from '#chart/host/useUsesSheets.ts'
import { useDrawingCommandEvents } from './commands/useDrawingCommandEvents.ts'
import type { DrawingEditor } from './DrawingEditor.ts'
import { DrawingPropertiesPanel } from './panel/DrawingPropertiesPanel.tsx'
import { InlineTextEditor, MobileTextEditor } from './text/textEditors.tsx'
import { useDrawingLifecycle } from './useDrawingLifecycle.ts'

/** Everything of a chart that has to do with drawings. It loads after the chart, so the first bars never wait for it. */
export function ChartDrawings({ isActive }: { isActive: boolean }) {
  const chart = useHostedChart()
  useAiChartLayerEvents(chart)
  useAgentIndicatorNotes(chart)
  useDrawingLifecycle(chart)
  const editor = useStore(chart.status, (status) => status.drawings)
  return editor && <Editors editor={editor} isActive={isActive} />
}

function Editors({ editor, isActive }: { editor: DrawingEditor; isActive: boolean }) {
  const drawing = useStore(editor.view, (view) => view.drawing)
  const textEdit = useStore(editor.view, (view) => view.textEdit)
  const TextEditor = useUsesSheets() ? MobileTextEditor : InlineTextEditor
  useDrawingCommandEvents(editor.manager, isActive)
  // The keys now act on another chart, and a selection that stayed here would seem to be what they act on.
  useEffect(() => (isActive ? () => editor.manager.selectDrawing(null) : undefined), [editor, isActive])
  return (
    <>
      <DrawingNotices manager={editor.manager} isActive={isActive} />
      {drawing && <DrawingPropertiesPanel key={drawing.id} editor={editor} drawing={drawing} />}
      {textEdit && (
        <TextEditor {...textEdit} liveValueRef={editor.liveText} onCommit={editor.commit} onCancel={editor.cancel} />
      )}
    </>
  )
}
