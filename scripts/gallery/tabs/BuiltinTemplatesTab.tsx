/*
 * Lists the built-in templates of one kind at a time, strategies first. The templates come from a
 * shared list, the chosen kind is local state, and installing is left to the caller, who passes
 * the marker back so that the right button shows progress.
 */
import { useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { listAsOneStop } from '#app/kit/focus/asOneStop.ts'
import type { ScriptKind } from '#packages/core/wire/scriptSync.ts'
import { InstallButton } from '#scripts/community/communityButtons.tsx'
import { GalleryRow, KindChoice } from '#scripts/gallery/GalleryRow.tsx'
import type { BuiltinScriptTemplate } from '#scripts/templates/builtinTemplates.ts'
import { localizedBuiltinTemplates } from '#scripts/templates/localizeScriptTemplate.ts'
import { compareStrategyTemplates } from '#scripts/templates/strategyTemplateGuides.ts'

/**
 * A row shows the first tags only: of six tags, the last two are left out.
 */
const SHOWN_TAGS = 4

interface BuiltinTemplatesTabProps {
  onLoad: (id: string) => void
  installing: string | null
}

export function BuiltinTemplatesTab(props: BuiltinTemplatesTabProps) {
  // The templates' texts follow the language.
  useI18n()
  const [kind, setKind] = useState<ScriptKind>('strategy')
  // The filter makes a new array, so the sort that follows does not reorder the shared list.
  const templates = localizedBuiltinTemplates
    .filter((template) => template.kind === kind)
    .sort(compareStrategyTemplates)
  // The key on the list replaces the element when the kind changes, so its ref is attached afresh
  // and no scroll position carries over.
  return (
    <>
      <div className="gallery-toolbar">
        <KindChoice kinds={['strategy', 'indicator']} value={kind} onChange={setKind} />
      </div>
      <ul key={kind} ref={listAsOneStop} className="gallery-list">
        {templates.map((template) => (
          <BuiltinTemplateRow key={template.id} template={template} {...props} />
        ))}
      </ul>
    </>
  )
}

function BuiltinTemplateRow(props: BuiltinTemplatesTabProps & { template: BuiltinScriptTemplate }) {
  const { id, kind, title, description, tags } = props.template
  return (
    <GalleryRow kind={kind} title={title} description={description} facts={tags.slice(0, SHOWN_TAGS)}>
      <InstallButton
        title={title}
        kind={kind}
        isInstalling={props.installing === id}
        onInstall={() => props.onLoad(id)}
      />
    </GalleryRow>
  )
}
