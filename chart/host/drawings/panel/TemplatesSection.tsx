/*
 * Lists the saved looks for the drawing's type, applies or deletes them, and saves the current
 * look under a name or as the default. Templates live in the editor's store and are read again on
 * each render, while changes to the drawing and to the tool default go through the manager. The
 * component holds just the typed name, so it depends on the settings subscription to show a list
 * that has changed. Text travels with a look only for text drawings.
 */
import { Trash2 } from 'lucide-react'
import { useEffect, useReducer, useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Input } from '#app/kit/form/field/Input.tsx'
import { notify } from '#app/kit/toast/notify.ts'
import { MAX_STYLE_TEMPLATES, type StyleTemplate } from '#chart/drawings/style/StyleTemplateStore.ts'
import { isTextDrawingType } from '#chart/host/drawings/text/inlineEditorGeometry.ts'
import { rememberText, summarizeText } from '#chart/host/drawings/text/recentTexts.ts'
import { drawingSettings } from '#state/drawings/drawingSettings.ts'
import { QuickButton, type SectionProps } from './controls.tsx'

/**
 * Limits typing in the field; nothing in save checks the length again.
 */
const MAX_NAME_LENGTH = 40

/** The looks that are saved for the drawing's tool: those with a name, and the tool's default. */
export function TemplatesSection({ editor, drawing }: SectionProps) {
  const { t } = useI18n()
  const [name, setName] = useState('')
  // The count is never read. Raising it merely forces a render, in which templates.list is called
  // afresh.
  const [, renderAgain] = useReducer((count: number) => count + 1, 0)
  // The subscription's return value becomes the effect's cleanup, so it ends when the section
  // unmounts. The dispatch function is stable, which is why the empty dependency list is enough.
  useEffect(() => drawingSettings.subscribe(renderAgain), [])
  const { manager, templates } = editor
  const { id, type } = drawing

  // Runs as the form's action, so Enter in the field saves as well as the button. While the name
  // is blank the submit button is disabled, and that blocks Enter too.
  function save(): void {
    // For other types the text is passed as undefined, so the look is saved without it.
    const result = templates.save(type, name, drawing.style, isTextDrawingType(type) ? drawing.text : undefined)
    if (result === 'full') notify.error(t('chartUi.drawing.templateLimit', { max: MAX_STYLE_TEMPLATES }))
    // The name is cleared only after a save that worked. When the store is full it stays in the
    // field, ready for another try once a template is deleted.
    if (result === 'saved') setName('')
  }
  function apply({ style, text }: StyleTemplate): void {
    // The text is remembered only if the manager reports that the look was applied and the
    // template has a text that isn't empty.
    if (manager.applyStyleTemplateById(id, style, text) && text) rememberText(type, text)
  }
  function remove(template: StyleTemplate): void {
    // The order matters: the tool's default is touched only once the store confirms the deletion.
    // The manager gets the style and not the id, since it is the look that is compared.
    if (templates.delete(type, template.id)) manager.clearStyleDefaultIfMatches(type, template.style)
  }
  function makeDefault(): void {
    manager.saveStyleAsToolDefault(id)
    notify.success(t('chartUi.drawing.savedAsDefault'))
  }

  return (
    <>
      {templates.list(type).map((template) => (
        <div key={template.id} className="drawing-properties__group">
          <Button variant="ghost" onClick={() => apply(template)}>
            <span>{template.name}</span>
            <span>{summarizeText(template.text ?? '')}</span>
          </Button>
          <QuickButton
            icon={Trash2}
            label={t('chartUi.drawing.deleteTemplate', { name: template.name })}
            onClick={() => remove(template)}
          />
        </div>
      ))}
      <form className="drawing-properties__pair" action={save}>
        <Input
          aria-label={t('chartUi.drawing.templateName')}
          placeholder={t('chartUi.drawing.templateName')}
          maxLength={MAX_NAME_LENGTH}
          fullWidth
          value={name}
          onChange={(event) => setName(event.target.value)}
        />
        <Button variant="secondary" type="submit" disabled={!name.trim()}>
          {t('chartUi.common.save')}
        </Button>
      </form>
      <div className="drawing-properties__pair">
        <Button variant="secondary" fullWidth onClick={makeDefault}>
          {t('chartUi.drawing.saveAsDefault')}
        </Button>
        <Button variant="secondary" onClick={() => manager.resetStyleToFactoryDefault(id)}>
          {t('chartUi.drawing.resetStyle')}
        </Button>
      </div>
    </>
  )
}
