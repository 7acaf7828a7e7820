/*
 * Lists the saved indicator templates in a sheet, and lets the user apply, overwrite, rename,
 * delete or add one. The list is drawn from the templates store, and each change goes back through
 * the store's methods, which brings the new list. Overwriting and deleting ask first, and applying
 * goes through a shared function that may refuse. Two pieces of state decide what lies over the
 * list: the template whose menu is open, and the name that is being typed.
 */
import { Layers, Save } from 'lucide-react'
import { useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { confirmDialog } from '#app/kit/dialog/confirm/confirmDialog.ts'
import { Input } from '#app/kit/form/field/Input.tsx'
import { isComposingKeyEvent } from '#app/kit/interaction/keyEvents.ts'
import { BottomSheet } from '#app/kit/sheet/BottomSheet.tsx'
import { EmptyState } from '#app/kit/status/states/EmptyState.tsx'
import { notify } from '#app/kit/toast/notify.ts'
import {
  nextTemplateDefaultName,
  templateErrorText,
} from '#features/indicators/templates/ActiveIndicatorTemplateBadge.tsx'
import {
  confirmAndApplyTemplate,
  countItems,
  readChartContent,
} from '#features/indicators/templates/applyIndicatorTemplate.ts'
import { INDICATOR_TEMPLATE_NAME_MAX, type IndicatorTemplate } from '#state/indicators/IndicatorTemplate.ts'
import { IndicatorTemplatesStore, type TemplateResult } from '#state/indicators/IndicatorTemplatesStore.ts'
import { MobileIndicatorItemMenu, MoreIcon, type ItemAction } from './MobileIndicatorItemMenu.tsx'

/** The name that is being typed: of a template, or of the chart's indicators as a new one. */
interface NameDraft {
  /**
   * Its absence marks a new template. A saved template has both fields, so it can serve as the
   * draft for its own renaming.
   */
  id?: string
  name: string
}

/**
 * Reads the store at the moment of the call. Handlers need this after an `await`, when the values
 * of their render may be out of date; the component itself subscribes through the hook.
 */
const templates = IndicatorTemplatesStore.getState

/** The saved sets of indicators. A press applies one. */
export function MobileIndicatorTemplates({ onClose }: { onClose: () => void }) {
  const { t } = useI18n()
  const { templates: all, activeTemplateId } = IndicatorTemplatesStore()
  const [draft, setDraft] = useState<NameDraft>()
  const [pressed, setPressed] = useState<IndicatorTemplate>()

  async function apply(template: IndicatorTemplate): Promise<void> {
    // Looks in the store when it is called, not in the list of this render, so a template that was
    // deleted in the meantime is noticed.
    const isThere = ({ id }: IndicatorTemplate) => templates().getTemplateById(id) !== null
    // The sheet stays open unless the template was applied, so the user can pick another.
    if (await confirmAndApplyTemplate(template, isThere)) onClose()
  }

  async function overwrite({ id, name }: IndicatorTemplate): Promise<void> {
    const isConfirmed = await confirmDialog({
      title: t('shellUi.mobileIndicator.templateOverwriteTitle', { name }),
      message: t('shellUi.mobileIndicator.templateOverwriteMessage'),
      confirmText: t('configUi.indicator.templates.overwrite'),
    })
    if (!isConfirmed) return
    // The chart is read after the answer, so the template takes what is on the chart at that
    // moment. The name is passed along unchanged: in the page's test, Calm stays Calm while its
    // SMA gives way to BOLL and ATR.
    const result = templates().updateTemplate(id, { name, ...readChartContent() })
    // The menu has closed by now and there is no field to show the error at, so it goes into a
    // toast. `NameSheet` shows its errors at the input.
    if (!result.success) notify.error(templateErrorText(result.error))
  }

  async function remove({ id, name }: IndicatorTemplate): Promise<void> {
    const isConfirmed = await confirmDialog({
      title: t('shellUi.mobileIndicator.templateDeleteTitle', { name }),
      message: t('shellUi.mobileIndicator.templateDeleteMessage'),
      confirmText: t('chartUi.indicator.templateDelete'),
      variant: 'danger',
    })
    // Any answer but a confirmation leaves the template as it is.
    if (isConfirmed) templates().deleteTemplate(id)
  }

  // The menu closes before one of these runs, so each keeps hold of its template through the
  // closure and does not read `pressed`.
  const actionsOf = (template: IndicatorTemplate): ItemAction[] => [
    {
      key: 'overwrite',
      label: t('configUi.indicator.templates.overwrite'),
      onSelect: () => void overwrite(template),
    },
    { key: 'rename', label: t('configUi.common.rename'), onSelect: () => setDraft(template) },
    { key: 'delete', label: t('configUi.common.delete'), danger: true, onSelect: () => void remove(template) },
  ]
  return (
    <BottomSheet
      open
      upright
      density="compact"
      maxHeight={0.88}
      title={t('shellUi.mobileIndicator.templatesTitle')}
      onClose={onClose}
    >
      <div className="indicator-items__bar">
        <Button
          variant="secondary"
          icon={<Icon icon={Save} />}
          onClick={() => setDraft({ name: nextTemplateDefaultName() })}
        >
          {t('chartUi.indicator.templateSaveCurrent')}
        </Button>
      </div>
      {all.length === 0 && (
        <EmptyState icon={<Icon icon={Layers} size="lg" />} title={t('shellUi.mobileIndicator.templatesEmpty')} />
      )}
      {all.map((template) => (
        <div key={template.id} className="indicator-items__row">
          <Button variant="ghost" aria-pressed={template.id === activeTemplateId} onClick={() => void apply(template)}>
            <span className="indicator-items__text">
              <span>{template.name}</span>
              <small>{t('configUi.indicator.templates.itemCount', { count: countItems(template) })}</small>
            </span>
          </Button>
          <IconButton
            icon={<MoreIcon />}
            aria-label={t('configUi.indicator.templates.itemMenuAria', { name: template.name })}
            onClick={() => setPressed(template)}
          />
        </div>
      ))}
      {pressed && (
        <MobileIndicatorItemMenu
          title={pressed.name}
          actions={actionsOf(pressed)}
          onClose={() => setPressed(undefined)}
        />
      )}
      {draft && <NameSheet draft={draft} onClose={() => setDraft(undefined)} />}
    </BottomSheet>
  )
}

/**
 * Serves both for renaming and for saving the chart as a new template, depending on whether the
 * draft has an id.
 */
function NameSheet({ draft, onClose }: { draft: NameDraft; onClose: () => void }) {
  const { t } = useI18n()
  // The draft's name is taken on mounting and not followed afterwards. That is enough, because the
  // sheet is mounted when a draft is set and unmounted when it is cleared.
  const [name, setName] = useState(draft.name)
  const [error, setError] = useState<string>()

  // Runs from the button and from Enter, except while an input method is composing, where Enter
  // belongs to the text being composed. The name goes to the store as typed. If the store refuses
  // it, the sheet stays open with the reason, and the typed name is kept. For a new template, the
  // chart is read now, not when the sheet was opened.
  function save(): void {
    const result: TemplateResult = draft.id
      ? templates().renameTemplate(draft.id, name)
      : templates().saveTemplate(name, readChartContent())
    if (result.success) onClose()
    else setError(templateErrorText(result.error))
  }

  // The sheet's own focusing is turned off, because the input asks for the focus itself.
  return (
    <BottomSheet
      open
      upright
      density="compact"
      autoFocus={false}
      title={t(draft.id ? 'configUi.common.rename' : 'chartUi.indicator.templateSaveCurrent')}
      onClose={onClose}
      footer={
        <Button variant="primary" onClick={save}>
          {t('configUi.common.save')}
        </Button>
      }
    >
      <Input
        fullWidth
        autoFocus
        label={t('chartUi.indicator.templateNamePlaceholder')}
        maxLength={INDICATOR_TEMPLATE_NAME_MAX}
        error={error}
        value={name}
        onChange={(event) => {
          setName(event.target.value)
          // The error was about the name as it was last saved, so it goes as soon as the name
          // changes.
          setError(undefined)
        }}
        onKeyDown={(event) => event.key === 'Enter' && !isComposingKeyEvent(event) && save()}
      />
    </BottomSheet>
  )
}
