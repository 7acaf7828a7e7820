// Between the chart and a template, in both directions.
import { t } from '#app/i18n/i18n.ts'
import { confirmDialog } from '#app/kit/dialog/confirm/confirmDialog.ts'
import { notify } from '#app/kit/toast/notify.ts'
import type { IndicatorConfig } from '#packages/core/indicators/IndicatorConfig.ts'
import type {
  AdvancedParams,
  IndicatorTemplate,
  IndicatorTemplateContent,
  ResonanceSnapshot,
} from '#state/indicators/IndicatorTemplate.ts'
import { IndicatorTemplatesStore } from '#state/indicators/IndicatorTemplatesStore.ts'
import { ResonancePanelStore } from '#state/analyses/ResonancePanelStore.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { isInPlaceIndicatorType, normalizeIndicatorList } from '#state/workspace/charts/indicatorLists.ts'
import { useTemplateSources } from './templateSources.ts'

/**
 * What `applyIndicatorTemplate` reads and changes, passed in so that the caller decides how an
 * indicator is added. `indicators` and `activeScriptIds` are the state before the change and must
 * not shrink while they are looped over. `getIndicators` has to return the current list instead.
 */
interface TemplateContext {
  indicators: readonly IndicatorConfig[]
  activeScriptIds: readonly string[]
  removeIndicator: (type: string) => void
  addIndicator: (indicator: IndicatorConfig) => void
  /** With these two, an in-place type that is already there is changed and not added again. */
  getIndicators?: () => readonly IndicatorConfig[]
  updateIndicator?: (type: string, patch: Partial<IndicatorConfig>) => void
  applyAdvanced: (template: IndicatorTemplate) => void
  setActiveTemplateId: (id: string) => void
}

/**
 * Both are getters, so each call sees the latest state, also after an `await`.
 */
const workspace = useAppStore.getState
const sources = useTemplateSources.getState

/** Replaces the chart's indicators and scripts with the template's. The volume indicator is never removed. */
export function applyIndicatorTemplate(
  template: IndicatorTemplate,
  context: TemplateContext,
): { missingScripts: string[] } {
  // `scripts` is undefined until a feature provides it. The optional calls below then do nothing,
  // and every script id ends up in `missingScripts`.
  const { scripts } = sources()
  for (const { type } of withoutVolume(context.indicators)) context.removeIndicator(type)
  // Scripts that the template holds as well are switched off here too, and come back in the
  // activation loop below.
  for (const id of context.activeScriptIds) scripts?.deactivate(id)
  for (const indicator of normalizeIndicatorList(template.indicators)) {
    const { type } = indicator
    // The list is read anew in each round, because the rounds before may have added to it. The old
    // `context.indicators` would still name types that were just removed.
    const isThere = isInPlaceIndicatorType(type) && context.getIndicators?.().some((other) => other.type === type)
    if (isThere && context.updateIndicator) context.updateIndicator(type, { ...indicator })
    else context.addIndicator(indicator)
  }
  // Sorted out before activation, so that `activate` is not called for an unknown id. With the ids
  // a and b, of which only a exists, a is activated and b is returned.
  const missingScripts = template.scriptCatalogIds.filter((id) => !scripts?.has(id))
  for (const id of template.scriptCatalogIds) if (!missingScripts.includes(id)) scripts?.activate(id)
  // One refresh after all changes, not one for each script.
  scripts?.refresh()
  context.applyAdvanced(template)
  context.setActiveTemplateId(template.id)
  return { missingScripts }
}

/** Asks first, and returns whether the template was applied. `canApply` is asked before and after the question. */
export async function confirmAndApplyTemplate(
  template: IndicatorTemplate,
  canApply: (template: IndicatorTemplate) => boolean = () => true,
): Promise<boolean> {
  if (!canApply(template)) return false
  const { name } = template
  // These counts serve the messages only. `current` leaves out the volume indicator, while
  // `target` counts all that the template lists, scripts included. Four indicators and one script
  // give 5.
  const [current, target] = [countItems(readChartContent()), countItems(template)]
  const isConfirmed = await confirmDialog({
    title: t('chartUi.indicatorHooks.templateLoadTitle', { name }),
    message:
      current === 0
        ? t('chartUi.indicatorHooks.templateLoadConfirm', { target })
        : t('chartUi.indicatorHooks.templateReplaceConfirm', { current, target }),
    confirmText: t('chartUi.indicatorHooks.templateLoadConfirmText'),
  })
  // `canApply` is asked the second time only after a yes, since the dialog may have been open for
  // long.
  if (!isConfirmed || !canApply(template)) return false

  // The chart is read again inside this call, so what was added during the question is replaced
  // too. With a target of 5 and 1 missing, the warning says that 4 were loaded.
  const missing = applyTemplateToCharts(template)
  if (missing > 0)
    notify.warning(t('chartUi.indicatorHooks.templateLoadedPartial', { name, loaded: target - missing, missing }))
  return true
}

/** Replaces what the charts show at this moment. Returns how many scripts of the template no longer exist. */
export function applyTemplateToCharts(template: IndicatorTemplate): number {
  // The spread must come first, so that the `addIndicator` below replaces the workspace's own.
  // That function reads the list at each call; appending to the spread list would lose the
  // indicators added just before.
  const { missingScripts } = applyIndicatorTemplate(template, {
    ...workspace(),
    // An analysis that is added brings companion panels along. The template has its own.
    addIndicator: (indicator) => workspace().setIndicators(indicator.type, [...workspace().indicators, indicator]),
    activeScriptIds: sources().scripts?.activeIds() ?? [],
    // Read live, since the spread `indicators` stays as it was before the removal.
    getIndicators: () => workspace().indicators,
    applyAdvanced: applyAdvancedSnapshot,
    setActiveTemplateId: IndicatorTemplatesStore.getState().setActiveTemplateId,
  })
  return missingScripts.length
}

/** Returns what a template that is saved now would hold. */
export function readChartContent(): IndicatorTemplateContent {
  // Volume is left out because loading never removes it. A template therefore says nothing about
  // it, and showing or hiding it does not make the chart count as changed.
  const indicators = withoutVolume(workspace().indicators)
  return {
    indicators,
    scriptCatalogIds: sources().scripts?.activeIds() ?? [],
    advancedParams: buildAdvancedSnapshot(indicators),
    resonanceSnapshot: buildResonanceSnapshot(),
  }
}

export function countItems({ indicators, scriptCatalogIds }: IndicatorTemplateContent): number {
  return indicators.length + scriptCatalogIds.length
}

export function buildAdvancedSnapshot(indicators: readonly IndicatorConfig[]): AdvancedParams | undefined {
  // Settings are held only for an analysis that is on the chart. With CHANLUN alone there is no
  // `dowTheory` key, so loading leaves those settings as they are.
  const has = (type: string) => indicators.some((indicator) => indicator.type === type)
  if (!has('CHANLUN') && !has('DOW_THEORY')) return undefined
  return {
    ...(has('CHANLUN') && { chanLun: { ...workspace().chanLunParams } }),
    ...(has('DOW_THEORY') && { dowTheory: { ...workspace().dowTheoryParams } }),
  }
}

export function buildResonanceSnapshot(): ResonanceSnapshot | undefined {
  const setup = ResonancePanelStore.getState().config
  // Switched off is stored as absent. So a template can switch Resonance on but never off.
  if (!setup.enabled) return undefined
  const enabledIndicatorTypes = setup.mountedIndicators.filter(({ enabled }) => enabled).map(({ type }) => type)
  return { enabled: true, threshold: setup.threshold, enabledIndicatorTypes }
}

/** What the template does not hold stays as it is. */
export function applyAdvancedSnapshot({ advancedParams, resonanceSnapshot }: IndicatorTemplate): void {
  if (advancedParams?.chanLun) workspace().updateChanLunParams(advancedParams.chanLun)
  if (advancedParams?.dowTheory) workspace().updateDowTheoryParams(advancedParams.dowTheory)
  if (!resonanceSnapshot) return
  const resonance = ResonancePanelStore.getState()
  resonance.setEnabled(resonanceSnapshot.enabled)
  resonance.setThreshold(resonanceSnapshot.threshold)
  // `toggleIndicator` flips, so it is called only where the state differs. If the snapshot names
  // RSI alone, a mounted RSI that is off and a mounted MACD that is on are both flipped. Types of
  // the snapshot that are not mounted are passed over.
  for (const { type, enabled } of resonance.config.mountedIndicators) {
    if (enabled !== resonanceSnapshot.enabledIndicatorTypes.includes(type)) resonance.toggleIndicator(type)
  }
}

/**
 * Loading and saving share this filter, so both agree on what belongs to a template.
 */
function withoutVolume(indicators: readonly IndicatorConfig[]): IndicatorConfig[] {
  return indicators.filter(({ type }) => type !== 'VOL')
}
