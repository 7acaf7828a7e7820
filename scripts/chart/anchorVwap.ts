import { Anchor } from 'lucide-react'
import type { MenuRow, MenuSubjects } from '#chart/host/context-menu/contextMenuRows.ts'
import { activationIdFromCatalogId, makeCatalogId } from '#scripts/library/catalog/catalogIds.ts'
import { StrategyCatalog } from '#scripts/library/catalog/StrategyCatalog.ts'
import { useScriptStore } from '#scripts/library/store/ScriptStore.ts'
import { AVWAP_ANCHOR_INPUT_TITLE, AVWAP_TEMPLATE_ID } from '#pine/templates/templateCode.ts'

const CATALOG_ID = makeCatalogId('builtin', AVWAP_TEMPLATE_ID)

export const ANCHOR_VWAP_ROW: MenuRow<MenuSubjects['chart']> = {
  id: 'anchor-vwap',
  group: 'edit',
  labelKey: 'scriptingUi.chart.anchorVwap',
  icon: Anchor,
  when: ({ barTime }) => barTime !== undefined && StrategyCatalog.isActive(CATALOG_ID),
  run({ barTime = 0 }) {
    // An input is known by its title. Under both titles, the anchor survives a change of language.
    for (const title of Object.values(AVWAP_ANCHOR_INPUT_TITLE)) {
      useScriptStore.getState().setScriptInputOverride(activationIdFromCatalogId(CATALOG_ID), title, barTime)
    }
  },
}
