/*
 * Shows the name of the active template in the legend, with an asterisk while the chart differs
 * from it, and offers to save the chart. `useChartContent` rebuilds the chart's content at each
 * render and subscribes to what that content is read from, so the comparison follows every edit.
 * Saving and updating go through the templates store, and `report` turns a failed result into a
 * toast. The name field and the error texts are exported for other screens that save templates.
 */
import { RefreshCw, Save } from 'lucide-react'
import { useState } from 'react'
import { useShallow } from 'zustand/react/shallow'
import { t } from '#app/i18n/i18n.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { notify } from '#app/kit/toast/notify.ts'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import { NameField } from '#features/indicators/NameField.tsx'
import { ResonancePanelStore } from '#state/analyses/ResonancePanelStore.ts'
import {
  INDICATOR_TEMPLATE_NAME_MAX,
  isSameIndicatorTemplateContent,
  type IndicatorTemplate,
  type IndicatorTemplateContent,
} from '#state/indicators/IndicatorTemplate.ts'
import {
  IndicatorTemplatesStore,
  type TemplateError,
  type TemplateResult,
} from '#state/indicators/IndicatorTemplatesStore.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { countItems, readChartContent } from './applyIndicatorTemplate.ts'
import { useTemplateSources } from './templateSources.ts'
import './templates.css'

/**
 * The `Record` over `TemplateError` makes the type check fail when the store gains an error that
 * has no text here.
 */
const ERROR_KEYS: Record<TemplateError, string> = {
  invalid_name: 'chartUi.indicator.nameInvalid',
  duplicate_name: 'chartUi.indicator.nameTaken',
  empty_indicators: 'configUi.indicator.templates.emptyIndicators',
  not_found: 'shellUi.mobileIndicator.templateNotFound',
}

/**
 * A getter, not a snapshot, so a click handler sees the store as it is at the click and not as it
 * was at the render.
 */
const templates = IndicatorTemplatesStore.getState

/** Names the active template in the legend, and saves the chart's indicators into it or as a new one. */
export function ActiveIndicatorTemplateBadge() {
  useI18n()
  const content = useChartContent()
  // This is undefined when no template is active, and also when the active id is not in the list.
  // Then only the save button appears.
  const active = IndicatorTemplatesStore(({ templates: all, activeTemplateId }) =>
    all.find(({ id }) => id === activeTemplateId),
  )
  const [isNaming, setNaming] = useState(false)
  // All hooks stand above this early return, so their order stays the same when the name field
  // takes the place of the badge.
  if (isNaming) return <TemplateNameField onClose={() => setNaming(false)} />
  const saveLabel = t(active ? 'chartUi.indicator.templateSaveAsNew' : 'chartUi.indicator.templateSaveCurrent')
  return (
    <>
      {active && <ActiveTemplate template={active} content={content} />}
      <Tooltip content={saveLabel}>
        <IconButton
          size="xs"
          icon={<Icon icon={Save} size="sm" />}
          aria-label={saveLabel}
          disabled={countItems(content) === 0}
          onClick={countItems(content) > 0 ? () => setNaming(true) : undefined}
        />
      </Tooltip>
    </>
  )
}

/** Asks for a name, and saves the chart's indicators under it. */
export function TemplateNameField({ onClose }: { onClose: () => void }) {
  useI18n()
  // The content is read when the name is committed and not when the field opens, so an indicator
  // that was added in between is saved too.
  return (
    <NameField
      className="indicator-template-name"
      label={t('chartUi.indicator.templateNewName')}
      placeholder={t('chartUi.indicator.templateNamePlaceholder')}
      initialName={nextTemplateDefaultName()}
      onCommit={(name) => report(templates().saveTemplate(name, readChartContent()))}
      onClose={onClose}
    />
  )
}

/** The first free name, counted on from the number of templates. */
export function nextTemplateDefaultName(): string {
  // Counting starts after the number of templates and skips taken names. With "Template 2" alone
  // the start is 2, which is taken, so the result is "Template 3", and the gap at 1 stays. The
  // translation must contain the index, or the loop would not end once its text is taken.
  const names = templates().templates.map(({ name }) => name)
  const nameOf = (index: number) => t('chartUi.indicator.templateDefaultName', { index })
  let index = names.length + 1
  while (names.includes(nameOf(index))) index++
  return nameOf(index)
}

/**
 * `useShallow` is needed because the selector builds a new array each time, which would otherwise
 * count as a change at every check.
 */
export function useChartContent(): IndicatorTemplateContent {
  // Subscribes to the values that `readChartContent` reads.
  useAppStore(useShallow((state) => [state.indicators, state.chanLunParams, state.dowTheoryParams]))
  // There is no selector here on purpose of the merge: each `provideTemplateSources` call makes a
  // new state object, so this renders again even when the same `scripts` object is handed over.
  useTemplateSources()
  ResonancePanelStore((state) => state.config)
  return readChartContent()
}

function ActiveTemplate({ template, content }: { template: IndicatorTemplate; content: IndicatorTemplateContent }) {
  const { id, name } = template
  // The comparison is by content, so undoing an edit removes the asterisk and the update button
  // again.
  const isDirty = !isSameIndicatorTemplateContent(content, template)
  return (
    <>
      <Tooltip
        content={t(isDirty ? 'chartUi.indicator.templateActiveModified' : 'chartUi.indicator.templateActive', { name })}
      >
        <span className="indicator-template-badge">
          <span>{name}</span>
          {isDirty && '*'}
        </span>
      </Tooltip>
      {isDirty && (
        <Tooltip content={t('chartUi.indicator.templateUpdateHint')}>
          <IconButton
            size="xs"
            className="indicator-template-update"
            icon={<Icon icon={RefreshCw} size="sm" />}
            aria-label={t('chartUi.indicator.templateUpdateAria', { name })}
            onClick={() => report(templates().updateTemplate(id, { name, ...content }))}
          />
        </Tooltip>
      )}
    </>
  )
}

/** Tells the user of a failure, and returns whether there was none. */
function report(result: TemplateResult): boolean {
  if (!result.success) notify.error(templateErrorText(result.error))
  return result.success
}

export function templateErrorText(error: TemplateError): string {
  return t(ERROR_KEYS[error], { max: INDICATOR_TEMPLATE_NAME_MAX })
}
