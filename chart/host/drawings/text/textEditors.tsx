// The two editors of a drawing's text: a box over the drawing, and on a phone a sheet.
import { useEffect, useLayoutEffect, useRef, type KeyboardEvent } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { beforeNextKey } from '#app/kit/focus/beforeNextKey.ts'
import { Textarea } from '#app/kit/form/field/Textarea.tsx'
import { isComposingKeyEvent } from '#app/kit/interaction/keyEvents.ts'
import { BottomSheet } from '#app/kit/sheet/BottomSheet.tsx'
import type { DrawingObject } from '#chart/drawings/model/DrawingObject.ts'
import { keepInside } from '#chart/drawings/model/labels/labelBoxes.ts'
import { useHostedChart } from '#chart/host/HostedChart.ts'
import { focusWithoutRing } from '#chart/host/useChartStop.ts'
import { listen } from '#packages/core/lifetime/listen.ts'
import type { Release } from '#packages/core/lifetime/Owner.ts'
import { formatShortcutForDisplay } from '#state/shortcuts/shortcutHelp.ts'
import { inlineEditorGeometry } from './inlineEditorGeometry.ts'
import './textEditors.css'

/** The owner ends an edit once, and ignores later calls. It also commits one whose editor is taken away. */
interface TextEditorProps {
  drawing: DrawingObject
  isNew: boolean
  /** Always holds the text as it is typed. */
  liveValueRef: { current: string }
  onCommit: () => void
  onCancel: () => void
}

export function InlineTextEditor({ drawing, isNew, liveValueRef, onCommit, onCancel }: TextEditorProps) {
  const { t } = useI18n()
  const chart = useHostedChart()
  const boxRef = useRef<HTMLDivElement>(null)
  const fieldRef = useRef<HTMLTextAreaElement>(null)

  useLayoutEffect(() => (boxRef.current ? followDrawing(boxRef.current, drawing) : undefined), [drawing])
  // The press that has placed the drawing has yet to move the focus to the chart, and would take it from the field.
  useEffect(() => focusSoon(fieldRef.current, isNew), [isNew])
  useEffect(() => {
    const commitOutside = ({ target }: MouseEvent) =>
      (target as Element).closest('[data-keeps-text-open]') ?? onCommit()
    return listen(document, 'pointerdown', commitOutside, { capture: true })
  }, [onCommit])

  function onKeyDown(event: KeyboardEvent): void {
    const isCommit = event.key === 'Enter' && (event.ctrlKey || event.metaKey)
    if (isComposingKeyEvent(event) || (!isCommit && event.key !== 'Escape')) return
    event.preventDefault()
    event.stopPropagation()
    if (isCommit) onCommit()
    else onCancel()
    // The field goes, and the focus would fall on some control over the chart.
    focusWithoutRing(chart.container.parentElement!)
  }

  const geometry = inlineEditorGeometry(drawing)
  if (!geometry) return null
  const { width, height, mode, fontSize, autoGrow } = geometry
  return (
    <div ref={boxRef} className="inline-text-editor" data-mode={mode} data-grows={autoGrow} data-keeps-text-open>
      <textarea
        ref={fieldRef}
        aria-label={t('chartUi.inlineTextEditor.aria')}
        style={{ width, [autoGrow ? 'minHeight' : 'height']: height, fontSize }}
        spellCheck={false}
        defaultValue={drawing.text}
        onChange={(event) => (liveValueRef.current = event.target.value)}
        onBlur={onCommit}
        onKeyDown={onKeyDown}
      />
      <p>{t('chartUi.inlineTextEditor.hint', { shortcut: formatShortcutForDisplay('Ctrl+Enter') })}</p>
    </div>
  )
}

export function MobileTextEditor({ drawing, isNew, liveValueRef, onCommit, onCancel }: TextEditorProps) {
  const { t } = useI18n()
  const fieldRef = useRef<HTMLTextAreaElement>(null)
  useEffect(() => focusSoon(fieldRef.current, isNew), [isNew])
  return (
    <BottomSheet
      open
      upright
      density="compact"
      maxHeight={0.92}
      title={t('chartUi.mobileDrawing.editText')}
      onClose={onCancel}
    >
      <form className="mobile-text-editor" action={onCommit}>
        <Textarea
          ref={fieldRef}
          rows={4}
          fullWidth
          aria-label={t('chartUi.inlineTextEditor.aria')}
          defaultValue={drawing.text}
          onChange={(event) => (liveValueRef.current = event.target.value)}
        />
        <p>{t('chartUi.mobileDrawing.textHint')}</p>
        <Button variant="secondary" onClick={onCancel}>
          {t('chartUi.common.cancel')}
        </Button>
        <Button variant="primary" type="submit">
          {t('chartUi.common.save')}
        </Button>
      </form>
    </BottomSheet>
  )
}

function focusSoon(field: HTMLTextAreaElement | null, selectsAll: boolean): Release {
  return beforeNextKey(() => {
    field?.focus({ preventScroll: true })
    field?.setSelectionRange(selectsAll ? 0 : field.value.length, field.value.length)
  })
}

/** The chart goes on moving under an open editor, with each new bar and each turn of the wheel. */
function followDrawing(box: HTMLElement, drawing: DrawingObject): () => void {
  let frame = 0
  const place = () => {
    const geometry = inlineEditorGeometry(drawing)
    if (geometry) {
      const { x, y } = keepInside({ ...geometry, width: box.offsetWidth, height: box.offsetHeight }, drawing.scene.plot)
      box.style.translate = `${Math.round(x)}px ${Math.round(y)}px`
    }
    frame = requestAnimationFrame(place)
  }
  place()
  return () => cancelAnimationFrame(frame)
}
