/*
 * Lists the saved templates and lets the user load one, delete one or save the chart as a new one.
 * Loading and deleting both close the menu first and then ask in a dialog, so their work goes on
 * after the menu has gone. Saving stays inside the menu, where the shared name field takes the
 * place of the save button. The list is read from the templates store, so it follows changes made
 * there.
 */
import { Check, Save, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { confirmDialog } from '#app/kit/dialog/confirm/confirmDialog.ts'
import type { IndicatorTemplate } from '#state/indicators/IndicatorTemplate.ts'
import { IndicatorTemplatesStore } from '#state/indicators/IndicatorTemplatesStore.ts'
import { TemplateNameField, useChartContent } from './ActiveIndicatorTemplateBadge.tsx'
import { confirmAndApplyTemplate, countItems } from './applyIndicatorTemplate.ts'

/** The saved templates, to load or delete. It can save too, since a chart with only panels shows no badge. */
export function IndicatorTemplateMenu({ onClose }: { onClose: () => void }) {
  const { t } = useI18n()
  // Without a selector the menu renders again at any change of the store, which keeps the rows and
  // the check mark current.
  const { templates, activeTemplateId, getTemplateById, deleteTemplate } = IndicatorTemplatesStore()
  // The volume indicator is not counted, so a chart that shows nothing else is empty here and
  // cannot be saved.
  const isEmpty = countItems(useChartContent()) === 0
  const [isNaming, setNaming] = useState(false)

  function load(template: IndicatorTemplate): void {
    // Closing comes first, so the menu does not stay open behind the question. The handler keeps
    // what it needs in its closure.
    onClose()
    // While the question waits, another tab may delete the template, or the account may change.
    void confirmAndApplyTemplate(template, ({ id }) => getTemplateById(id) !== null)
  }

  async function remove({ id, name }: IndicatorTemplate): Promise<void> {
    onClose()
    const isConfirmed = await confirmDialog({
      title: t('shellUi.mobileIndicator.templateDeleteTitle', { name }),
      message: t('shellUi.mobileIndicator.templateDeleteMessage'),
      confirmText: t('chartUi.indicator.templateDelete'),
      variant: 'danger',
    })
    // Only the id is used after the wait. A declined question leaves the store untouched.
    if (isConfirmed) deleteTemplate(id)
  }

  return (
    <div className="indicator-templates">
      {templates.length === 0 && <p>{t('shellUi.mobileIndicator.templatesEmpty')}</p>}
      {templates.map((template) => (
        <div key={template.id} className="indicator-templates__row">
          <Button
            variant="ghost"
            aria-current={template.id === activeTemplateId}
            iconRight={template.id === activeTemplateId && <Icon icon={Check} size="sm" />}
            onClick={() => load(template)}
          >
            {template.name}
          </Button>
          <IconButton
            icon={<Icon icon={Trash2} size="sm" />}
            aria-label={t('chartUi.indicator.templateDeleteAria', { name: template.name })}
            onClick={() => void remove(template)}
          />
        </div>
      ))}
      <div className="indicator-templates__row">
        {isNaming ? (
          <TemplateNameField onClose={() => setNaming(false)} />
        ) : (
          <Button
            variant="ghost"
            icon={<Icon icon={Save} size="sm" />}
            disabled={isEmpty}
            onClick={() => setNaming(true)}
          >
            {t('chartUi.indicator.templateSaveCurrent')}
          </Button>
        )}
      </div>
    </div>
  )
}
