import { activationIdFromCatalogId } from '#scripts/library/catalog/catalogIds.ts'
import type { StrategyCatalogItem } from '#scripts/library/catalog/catalogItems.ts'
import { hashScriptText } from '#scripts/library/hashScriptText.ts'
import type { InputOverrideValue, ScriptFields } from '#scripts/library/store/ScriptState.ts'
import { importableLibraries } from '#scripts/run/requests/savedLibraries.ts'

/** An indicator script that is switched on. */
export interface ActiveScript {
  /** Its activation id. */
  scriptId: string
  item: StrategyCatalogItem
  isVisible: boolean
  inputOverrides: Record<string, InputOverrideValue>
  codeHash: string
  /** Changes with its code, its inputs and the libraries that it may import. */
  cacheScope: string
}

/** In the order in which they were switched on, which is also the order in which they are drawn. */
export function activeScriptsOf(
  items: readonly StrategyCatalogItem[],
  state: Pick<
    ScriptFields,
    'activeScriptIds' | 'scriptVisibilityById' | 'scriptInputOverridesById' | 'savedScripts' | 'strategyLibrary'
  >,
): ActiveScript[] {
  return state.activeScriptIds.flatMap((scriptId) => {
    const item = items.find(({ id, lifecycle }) => lifecycle === 'active' && activationIdFromCatalogId(id) === scriptId)
    if (!item) return []
    const inputOverrides = state.scriptInputOverridesById[scriptId] ?? {}
    const codeHash = hashScriptText(item.code)
    const libraries = item.code.includes('import') ? importableLibraries(state) : []
    const libraryHashes = libraries.map(({ title, code }) => hashScriptText(title + code))
    const cacheScope = [codeHash, JSON.stringify(inputOverrides), ...libraryHashes].join('')
    const isVisible = state.scriptVisibilityById[scriptId] !== false
    return [{ scriptId, item, isVisible, inputOverrides, codeHash, cacheScope }]
  })
}
