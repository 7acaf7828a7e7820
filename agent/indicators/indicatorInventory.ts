// Which indicators the agent can put on a chart, and which ones are there.
import { localizedIndicatorName } from '#chart/indicators/catalogue/indicatorNames.ts'
import { toWireTemplateId } from '#packages/core/agent/actions/ChartOp.ts'
import type { AgentIndicators } from '#packages/core/agent/workspaceState.ts'
import { CATALOG_INDICATORS, getIndicatorMeta, type IndicatorMeta } from '#packages/core/indicators/indicatorMeta.ts'
import { cutText } from '#packages/core/records/trimmedText.ts'
import { withoutUndefined } from '#packages/core/records/withoutUndefined.ts'
import { activeScriptsOf } from '#scripts/chart/activeScripts.ts'
import { activationIdFromCatalogId } from '#scripts/library/catalog/catalogIds.ts'
import type { StrategyCatalogItem } from '#scripts/library/catalog/catalogItems.ts'
import { useStrategyCatalog } from '#scripts/library/catalog/StrategyCatalog.ts'
import { useScriptStore } from '#scripts/library/store/ScriptStore.ts'
import { IndicatorTemplatesStore } from '#state/indicators/IndicatorTemplatesStore.ts'
import { isAdvancedIndicatorType } from '#state/workspace/charts/indicatorLists.ts'
import { chartIndicatorInstances, unmistakableIdOf, type IndicatorInstance } from './indicatorInstances.ts'

const MAX_NAME_LENGTH = 60
const MAX_SCRIPTS = 50
/** An indicator that is missing here does not exist for the agent, so the whole catalogue has room. */
const MAX_AVAILABLE = CATALOG_INDICATORS.length + MAX_SCRIPTS
const MAX_ACTIVE = 40
/**
 * Tested against the ids of the available list alone. Instance ids may hold a "#" before the
 * layer, which this pattern would refuse.
 */
const AGENT_INDICATOR_ID = /^[\w:.-]{1,96}$/
/** Built-in types have no colon, so a script can't pass for one. */
const SCRIPT_ID_PREFIX = 'script:'
/**
 * Allows spaces around the equals sign. A longer name such as my_overlay doesn't match, because
 * the underscore leaves no word boundary.
 */
const OVERLAY_DECLARATION = /\boverlay\s*=\s*true\b/

/**
 * Both entry types are taken from the wire type, so a change there is noticed here by the type
 * checker.
 */
type AvailableIndicator = AgentIndicators['available'][number]
type ActiveIndicator = AgentIndicators['active'][number]

interface InventoryOptions {
  /** Tells the lines of each indicator too. */
  chartStyle?: boolean
  /**
   * Adds the id and name of each template in the store. With none there, the field is left out.
   */
  indicatorTemplates?: boolean
}

export function buildAgentIndicatorInventory({
  chartStyle = false,
  indicatorTemplates = false,
}: InventoryOptions = {}): AgentIndicators {
  // The stores are read at the time of the call and not subscribed to, so the result is a snapshot
  // that later changes don't reach.
  const { items } = useStrategyCatalog.getState()
  const available = [...CATALOG_INDICATORS.map(describeBuiltin), ...items.filter(isOwnIndicator).map(describeScript)]
  // The numbers were given out over the whole list. This filter goes by type, so it takes all of a
  // type or none, and the numbers of the others keep no gaps.
  const instances = chartIndicatorInstances().filter(({ config }) => !isAdvancedIndicatorType(config.type))
  const active = [
    ...instances.map((instance): ActiveIndicator => {
      // Two RSI without a layer are RSI and RSI.2 in the list, and go out as RSI.1 and RSI.2. The
      // agent can send RSI.1 back, since findInstance drops the ".1".
      return { ...describeInstance(instance, chartStyle), instanceId: unmistakableIdOf(instance, instances) }
    }),
    ...activeScriptsOf(items, useScriptStore.getState()).map(({ item, isVisible }): ActiveIndicator => {
      // One id serves as both id and instanceId for a script, and its params are told as empty.
      // The visible field is there only when it is false, as with the built-in ones.
      const { id, panel } = describeScript(item)
      return { id, instanceId: id, params: {}, panel, ...(!isVisible && { visible: false }) }
    }),
  ]
  // A missing field means shown, so the test is against false and not for true.
  const isVisible = ({ visible }: ActiveIndicator) => visible !== false
  const templates = indicatorTemplates ? IndicatorTemplatesStore.getState().templates : []
  // Entries with an unfit id or an empty name go before the cut, so they take no room from others.
  // Among the active ones the visible come first, so with more than 40 the hidden are the first to
  // be dropped. Within both groups the order stays.
  return {
    available: available.filter(({ id, name }) => AGENT_INDICATOR_ID.test(id) && name !== '').slice(0, MAX_AVAILABLE),
    active: [...active.filter(isVisible), ...active.filter((entry) => !isVisible(entry))].slice(0, MAX_ACTIVE),
    ...(templates.length > 0 && { templates: templates.map(({ id, name }) => ({ id: toWireTemplateId(id), name })) }),
  }
}

/**
 * Expects the activation id, not the id of the catalogue item: "abc" becomes "script:abc".
 */
export function agentScriptId(activationId: string): string {
  return SCRIPT_ID_PREFIX + activationId
}

function describeBuiltin({ type, name, category }: IndicatorMeta): AvailableIndicator {
  // The localized name is an alias only when it adds something. If it equals the name or the type,
  // the list is empty.
  const aliases = [localizedIndicatorName(type)].filter((alias) => alias !== name && alias !== type)
  return { id: type, name: cut(name), aliases, panel: category === 'overlay' ? 'main' : 'sub' }
}

/** Templates that the user has not installed are no part of their list. */
function isOwnIndicator({ kind, lifecycle }: StrategyCatalogItem): boolean {
  return kind === 'indicator' && lifecycle !== 'available'
}

function describeScript({ id, title, code }: StrategyCatalogItem): AvailableIndicator {
  // The activation id also stands in for a blank title, as an entry with an empty name would be
  // filtered out of the inventory.
  const activationId = activationIdFromCatalogId(id)
  return {
    id: agentScriptId(activationId),
    name: cut(title.trim() || activationId),
    panel: OVERLAY_DECLARATION.test(code) ? 'main' : 'sub',
  }
}

/**
 * The instanceId is left to the caller, because it depends on which other instances there are.
 */
function describeInstance({ config }: IndicatorInstance, hasLines: boolean): Omit<ActiveIndicator, 'instanceId'> {
  const { type, params, style, visible, panelId } = config
  const meta = getIndicatorMeta(type)
  // Stored parameters lie over the defaults, so one that the instance lacks is told with its
  // default value. Fields set to undefined here are dropped from the result.
  return withoutUndefined<Omit<ActiveIndicator, 'instanceId'>>({
    id: type,
    params: { ...meta?.defaultParams, ...params },
    panel: panelId ?? (meta?.category === 'overlay' ? 'main' : 'sub'),
    visible: visible === false ? false : undefined,
    colors: style.colors.length > 0 ? style.colors : undefined,
    lineWidth: style.lineWidth,
    lines: hasLines && style.lineVisibility?.length ? style.lineVisibility : undefined,
  })
}

function cut(text: string): string {
  return cutText(text, MAX_NAME_LENGTH)
}
