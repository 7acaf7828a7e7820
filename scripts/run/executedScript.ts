/*
 * Gives a script an id, title, source and kind. The saved id is tried first, then the catalog's
 * built-in items, and a script found in neither way gets an id hashed from its text.
 */
import { t } from '#app/i18n/i18n.ts'
import type { StrategyCatalogItem } from '#scripts/library/catalog/catalogItems.ts'
import { StrategyCatalog, useStrategyCatalog } from '#scripts/library/catalog/StrategyCatalog.ts'
import { detectScriptKind, readScriptDeclarationTitle } from '#pine/reading/declarationTitle.ts'

export type ExecutedScriptMeta = Pick<StrategyCatalogItem, 'id' | 'title' | 'source' | 'kind'> &
  Partial<Pick<StrategyCatalogItem, 'description' | 'category' | 'tags'>>

/** Who the script in the editor is: a saved one, a template, or one that is known only by its text. */
export function resolveExecutedScriptMeta(code: string, scriptId?: string | null): ExecutedScriptMeta {
  const kind = detectScriptKind(code)
  const declaredTitle = readScriptDeclarationTitle(code)
  // A template whose code was edited is still recognised by its declared title, as long as the
  // kind is the same.
  const isTemplate = (item: StrategyCatalogItem) =>
    item.source === 'builtin' && item.kind === kind && (item.code === code || item.title === declaredTitle)
  const item =
    (scriptId && StrategyCatalog.getByLegacyId(scriptId)) || useStrategyCatalog.getState().items.find(isTemplate)
  if (item) {
    const { id, title, source, description, category, tags } = item
    return { id, title, source, kind: item.kind, description, category, tags }
  }
  const fallbackKey =
    kind === 'strategy' ? 'scriptStudio.execAnalysis.strategyScript' : 'scriptStudio.execAnalysis.indicatorScript'
  // The whole code goes into the id, so the same text gets the same id on each run.
  const id = runtimeScriptId(['pine', kind, declaredTitle ?? 'runtime', code].join('|'))
  return { id, title: declaredTitle ?? t(fallbackKey), source: 'custom', kind }
}

function runtimeScriptId(text: string): string {
  // The hash stays within 32 signed bits. For "ab" it goes from 97 to 97 * 31 + 98 = 3105, which
  // gives `custom:runtime-2e9`.
  let hash = 0
  for (let i = 0; i < text.length; i++) hash = (Math.imul(hash, 31) + text.charCodeAt(i)) | 0
  return `custom:runtime-${Math.abs(hash).toString(36)}`
}
