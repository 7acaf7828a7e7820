/*
 * Offers a row in the chart's context menu that anchors a built-in script at the pointed bar, as
 * long as that script is active.
 */
import { Anchor } from 'lucide-react'
import { t } from '#app/i18n/i18n.ts'
import type { MenuRow, MenuSubjects } from '#chart/host/context-menu/contextMenuRows.ts'
import { AVWAP_TEMPLATE_ID } from '#pine/templates/templateCode.ts'
import { activationIdFromCatalogId, makeCatalogId } from '#scripts/library/catalog/catalogIds.ts'
import { StrategyCatalog } from '#scripts/library/catalog/StrategyCatalog.ts'
import { useScriptStore } from '#scripts/library/store/ScriptStore.ts'

const LABEL_KEY = 'scriptingUi.chart.anchorVwap'
const CATALOG_ID = makeCatalogId('builtin', AVWAP_TEMPLATE_ID)

export const ANCHOR_VWAP_ROW: MenuRow<MenuSubjects['chart']> = {
  id: 'anchor-vwap',
  group: 'edit',
  labelKey: LABEL_KEY,
  icon: Anchor,
  // Compared with undefined because a bar time of 0 would be falsy.
  when: ({ barTime }) => barTime !== undefined && StrategyCatalog.isActive(CATALOG_ID),
  // The 0 serves only a call without a bar time, which `when` rules out.
  run: ({ barTime = 0 }) =>
    useScriptStore.getState().anchorScript(activationIdFromCatalogId(CATALOG_ID), barTime, t(LABEL_KEY)),
}
