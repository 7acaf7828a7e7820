import { createStore } from 'zustand'
import type { DrawingManager } from '#chart/drawings/manager/DrawingManager.ts'
import type { DrawingObject } from '#chart/drawings/model/DrawingObject.ts'
import { StyleTemplateStore } from '#chart/drawings/style/StyleTemplateStore.ts'
import { Owner } from '#packages/core/lifetime/Owner.ts'
import { drawingSettings } from '#state/drawings/drawingSettings.ts'
import { noteDrawingAdded } from '#state/drawings/editing/editSlice.ts'
import { persistenceManager } from '#state/persistence/PersistenceManager.ts'
import { recordFirstRunAction } from '#state/workspace/workspaceEvents.ts'
import type { OpenText } from './saving/DrawingSync.ts'
import { isTextDrawingType, supportsInlineText } from './text/inlineEditorGeometry.ts'
import { rememberText } from './text/recentTexts.ts'

interface EditorView {
  /** The drawing whose properties show: the selected one, while it is the only one. */
  drawing: DrawingObject | null
  /** Drawings change in place, so this is what tells a component to look again. It stands still during a drag. */
  revision: number
  isDragging: boolean
  /** The panel shows all properties, not only the quick tools. */
  isExpanded: boolean
  /** The drawing has just been placed, and is offered the texts that were last written. */
  offersTexts: boolean
  textEdit: { drawing: DrawingObject; isNew: boolean } | null
}

/** What the user has open on one chart's drawings: the properties panel and the text editor. */
export class DrawingEditor extends Owner implements OpenText {
  readonly view = createStore<EditorView>(() => ({
    drawing: null,
    revision: 0,
    isDragging: false,
    isExpanded: false,
    offersTexts: false,
    textEdit: null,
  }))
  readonly liveText = { current: '' }
  readonly templates = this.own(new StyleTemplateStore(drawingSettings))
  private typist = persistenceManager.captureNamespaceContext()

  constructor(readonly manager: DrawingManager) {
    super()
    this.own(manager.onSelectionChange(() => this.followSelection()))
    this.own(manager.onDragStateChange((isDragging) => this.view.setState({ isDragging })))
    this.own(
      manager.onDrawingCreated((drawing, origin) => {
        if (origin === 'pointer') this.welcome(drawing)
        else if (drawing.type === 'trendLine') recordFirstRunAction('draw-trendline')
      }),
    )
    this.own(
      manager.onDrawingContentChange(
        () => manager.isEditing() || this.view.setState({ revision: manager.getRevision() }),
      ),
    )
  }

  /** Handles a double click: edits the drawing's text in place if possible, and otherwise shows its properties. */
  open(id: string): void {
    const drawing = this.manager.getDrawingById(id)
    if (drawing && supportsInlineText(drawing.type) && !drawing.locked) this.editText(drawing)
    else if (drawing) this.showProperties(drawing)
  }

  showProperties(drawing: DrawingObject): void {
    this.manager.selectDrawing(drawing)
    this.view.setState({ isExpanded: true })
  }

  editText(drawing: DrawingObject, { isNew } = { isNew: false }): void {
    this.commit()
    this.manager.selectDrawing(drawing)
    this.liveText.current = drawing.text ?? ''
    this.typist = persistenceManager.captureNamespaceContext()
    this.view.setState({ textEdit: { drawing, isNew } })
    this.manager.setEditingById(drawing.id, true)
  }

  isOpen(): boolean {
    return this.view.getState().textEdit !== null
  }

  readonly commit = (): void => this.closeText(this.liveText.current)

  readonly cancel = (): void => this.closeText(undefined)

  /** Writes a text that was not typed in the editor, such as a recent one. */
  setText(drawing: DrawingObject, text: string): void {
    if (this.isOpen()) this.closeText(text)
    else if (this.manager.updateTextById(drawing.id, text)) rememberText(drawing.type, text)
    this.view.setState({ offersTexts: false })
  }

  /** A new text counts to its placement as one undo step. When it stays empty or is cancelled, both go. */
  private closeText(typed: string | undefined): void {
    const { manager } = this
    const { textEdit } = this.view.getState()
    if (!textEdit) return
    const { drawing, isNew } = textEdit
    this.view.setState({ textEdit: null, offersTexts: false })
    manager.setEditingById(drawing.id, false)
    const text = typed ?? (isNew ? '' : (drawing.text ?? ''))
    // A change of user closes the editor too, and one user's words must not be offered to the next.
    if (typed !== undefined && typed !== drawing.text && persistenceManager.isCurrent(this.typist))
      rememberText(drawing.type, typed)
    // Without its words it could not be seen, but would still catch presses.
    if (!isNew && !text.trim() && isTextDrawingType(drawing.type)) manager.deleteById(drawing.id)
    else if (!isNew) manager.updateTextById(drawing.id, text)
    else
      manager.amendLastStep(() =>
        text.trim() ? manager.updateTextById(drawing.id, text) : manager.deleteById(drawing.id),
      )
  }

  private followSelection(): void {
    const { textEdit } = this.view.getState()
    if (textEdit && !textEdit.drawing.selected) this.commit()
    const selected = this.manager.getSelectedDrawings()
    const drawing = selected.length === 1 ? selected[0]! : null
    if (drawing !== this.view.getState().drawing) this.view.setState({ drawing, isExpanded: false, offersTexts: false })
  }

  private welcome(drawing: DrawingObject): void {
    noteDrawingAdded(drawing.type)
    if (isTextDrawingType(drawing.type)) this.editText(drawing, { isNew: true })
    this.view.setState({ offersTexts: drawing.text !== undefined })
  }
}
