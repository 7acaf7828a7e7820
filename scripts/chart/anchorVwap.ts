import { Anchor } from 'lucide-react'
import { t } from '#app/i18n/i18n.ts'
import type { MenuRow, MenuSubjects } from '#chart/host/context-menu/contextMenuRows.ts'
import { AVWAP_ANCHOR_INPUT_TITLE, AVWAP_TEMPLATE_ID } from '#pine/templates/templateCode.ts'
import { activationIdFromCatalogId, makeCatalogId } from '#scripts/library/catalog/catalogIds.ts'
import { StrategyCatalog } from '#scripts/library/catalog/StrategyCatalog.ts'
import type { InputOverrideValue } from '#scripts/library/store/ScriptState.ts'
import { useScriptStore } from '#scripts/library/store/ScriptStore.ts'
import { pushAppHistoryAction } from '#state/workspace/appHistory.ts'

const LABEL_KEY = 'scriptingUi.chart.anchorVwap'
const CATALOG_ID = makeCatalogId('builtin', AVWAP_TEMPLATE_ID)

export const ANCHOR_VWAP_ROW: MenuRow<MenuSubjects['chart']> = {
  id: 'anchor-vwap',
  group: 'edit',
  labelKey: LABEL_KEY,
  icon: Anchor,
  when: ({ barTime }) => barTime !== undefined && StrategyCatalog.isActive(CATALOG_ID),
  run({ barTime = 0 }) {
    const before = useScriptStore.getState().scriptInputOverridesById[activationIdFromCatalogId(CATALOG_ID)]
    // An input is known by its title. Under both titles, the anchor survives a change of language.
    const titles = Object.values(AVWAP_ANCHOR_INPUT_TITLE)
    const after = { ...before, ...Object.fromEntries(titles.map((title) => [title, barTime])) }
    pushAppHistoryAction({ label: t(LABEL_KEY), undo: () => setInputs(before), redo: () => setInputs(after) })
    setInputs(after)
  },
}

function setInputs(inputs: Record<string, InputOverrideValue> = {}): void {
  const id = activationIdFromCatalogId(CATALOG_ID)
  const store = useScriptStore.getState()
  store.clearScriptInputOverrides(id)
  for (const [title, value] of Object.entries(inputs)) store.setScriptInputOverride(id, title, value)
}
