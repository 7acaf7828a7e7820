/*
 * Turns loosely shaped records and the text of imported files into complete chart templates. Text
 * is first tried as a chart export and then as a template file, and both routes end in the same
 * import step, which limits the indicators, fills the gaps and marks the name as imported. Gaps
 * are filled from defaults or from workspace values that the caller passes in. Nothing is stored
 * here: readers return either the result or a translated error.
 */
import { t } from '#app/i18n/i18n.ts'
import { normalizeChartSettings, type ChartSettings } from '#packages/core/chart/ChartSettings.ts'
import type { IndicatorConfig } from '#packages/core/indicators/IndicatorConfig.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { isPlainRecord } from '#packages/core/records/isRecord.ts'
import { parseJson } from '#packages/core/records/parseJson.ts'
import type { AppState } from '#state/workspace/AppState.ts'
import { normalizeIndicatorList } from '#state/workspace/charts/indicatorLists.ts'
import { normalizeCustomTimeframes, type CustomTimeframe } from '#state/workspace/charts/timeframeLists.ts'
import { normalizeChartLayout, type ChartLayout } from '#state/workspace/symbols/chartSlots.ts'

/**
 * Compared with `_type` in the file. Changing it would make template files that carry the present
 * value unreadable.
 */
const TEMPLATE_FILE_TYPE = 'derazur-template'
const CHART_EXPORT_FILE_TYPE = 'kestrune-chart-export'
/**
 * Counts the name alone. The suffix for imported templates comes on top, so a name of 250
 * characters ends as 100 plus a space and the suffix.
 */
const MAX_IMPORTED_NAME_LENGTH = 100
/** Far more than fit on a screen. A file with thousands would stall the chart and fill the storage. */
const MAX_IMPORTED_INDICATORS = 100

/** The look of the workspace's charts, saved under a name. */
export interface ChartTemplate {
  id: string
  name: string
  createdAt: number
  updatedAt: number
  indicators: IndicatorConfig[]
  chartSettings: ChartSettings
  panels: unknown[]
  layout: ChartLayout
  customTimeframes: CustomTimeframe[]
  version: number
}

/** What a template takes from the workspace when it does not say so itself. */
interface TemplateFallbacks {
  fallbackPanels: unknown[]
  fallbackLayout: ChartLayout
  fallbackCustomTimeframes: CustomTimeframe[]
}

type Failure = { success: false; error: string }
type RawRecord = Record<string, unknown>

export function chartTemplateFallbacks(
  state: Pick<AppState, 'panels' | 'chartLayout' | 'customTimeframes'>,
): TemplateFallbacks {
  // Hands over the state's own arrays and layout, not copies. A template filled from them can
  // share these objects with the workspace, so they must not be changed in place.
  return {
    fallbackPanels: state.panels,
    fallbackLayout: state.chartLayout,
    fallbackCustomTimeframes: state.customTimeframes,
  }
}

/** Completes a template. Only what it lacks, or holds in an unusable form, is filled in. */
export function normalizeChartTemplate(raw: RawRecord, fallbacks: TemplateFallbacks): ChartTemplate {
  // An empty `panels` list counts as lacking and takes the fallback, whereas an empty list of
  // indicators or custom timeframes is kept as a choice. An empty `id` is replaced, but an empty
  // name stays.
  const { id, name, createdAt, updatedAt, indicators, panels, customTimeframes, version } = raw
  return {
    id: typeof id === 'string' && id ? id : createTemplateId(),
    name: typeof name === 'string' ? name : t('residualUi.store.templateUnnamed'),
    createdAt: isFiniteNumber(createdAt) ? createdAt : Date.now(),
    updatedAt: isFiniteNumber(updatedAt) ? updatedAt : Date.now(),
    indicators: Array.isArray(indicators) ? normalizeIndicatorList(indicators) : [],
    chartSettings: normalizeChartSettings(raw['chartSettings']),
    panels: Array.isArray(panels) && panels.length > 0 ? panels : fallbacks.fallbackPanels,
    layout: normalizeChartLayout(raw['layout']) ?? fallbacks.fallbackLayout,
    customTimeframes: Array.isArray(customTimeframes)
      ? normalizeCustomTimeframes(customTimeframes)
      : fallbacks.fallbackCustomTimeframes,
    version: isFiniteNumber(version) ? version : 1,
  }
}

/** Reads a template file, or the layout of a chart export file. */
export function readTemplateFile(
  text: string,
  fallbacks: TemplateFallbacks,
): { success: true; template: ChartTemplate } | Failure {
  const exported = parseChartExportFile(text)
  if (exported.success) {
    // An export may hold only a theme. It is then a valid export but has no template to offer.
    return exported.layout ? toImported(exported.layout, fallbacks) : fail('residualUi.store.templateInvalidFormat')
  }
  const file = parseJson(text)
  if (file === undefined) return fail('residualUi.store.jsonParseFailed')
  // The failure of the export reader is passed on, so valid JSON of a foreign kind gets that
  // reader's message.
  if (!isPlainRecord(file) || file['_type'] !== TEMPLATE_FILE_TYPE) return exported

  const { name, indicators, chartSettings } = file
  if (!name || !Array.isArray(indicators) || !isPlainRecord(chartSettings))
    return fail('residualUi.store.templateIncomplete')
  // Only these three fields are taken from the file. The id and dates are therefore new, and
  // panels and custom timeframes come from the workspace.
  return toImported(
    { name, indicators: indicators.filter(isPlainRecord).map(readFileIndicator), chartSettings },
    fallbacks,
  )
}

export function parseChartExportFile(text: string): { success: true; layout?: RawRecord; theme?: RawRecord } | Failure {
  const file = parseJson(text)
  if (file === undefined) return fail('residualUi.store.exportParseFailed')
  if (!isPlainRecord(file)) return fail('residualUi.store.exportInvalidJson')
  if (file['_type'] !== CHART_EXPORT_FILE_TYPE) return fail('residualUi.store.exportInvalidFile')
  const { layout, theme } = file
  // A part that is not a record is left out, since spreading false adds nothing. The new id
  // overrides the one in the file, so that importing a file twice does not give two templates the
  // same id.
  return {
    success: true,
    ...(isPlainRecord(layout) && { layout: { ...layout, id: createTemplateId(), updatedAt: Date.now() } }),
    ...(isPlainRecord(theme) && { theme: { ...theme, id: createTemplateId() } }),
  }
}

function toImported(
  raw: RawRecord,
  fallbacks: TemplateFallbacks,
): { success: true; template: ChartTemplate } | Failure {
  // Runs before anything is normalized. 100 indicators pass; 101 refuse the whole file instead of
  // cutting the list.
  if (Array.isArray(raw['indicators']) && raw['indicators'].length > MAX_IMPORTED_INDICATORS) {
    return { success: false, error: t('residualUi.store.templateTooLarge', { limit: MAX_IMPORTED_INDICATORS }) }
  }
  const template = normalizeChartTemplate(raw, fallbacks)
  const name = `${template.name.slice(0, MAX_IMPORTED_NAME_LENGTH)} ${t('residualUi.store.importedSuffix')}`
  return { success: true, template: { ...template, name } }
}

/** Nothing else of a file's indicator is taken over. */
function readFileIndicator({ type, visible, params, style, panelId }: RawRecord): RawRecord {
  // Without a usable style both values are undefined. Below, only an explicit false hides the
  // indicator, and a `panelId` other than "main" or "sub" is dropped.
  const { colors, lineWidth } = isPlainRecord(style) ? style : {}
  const isPanel = panelId === 'main' || panelId === 'sub'
  return { type, visible: visible !== false, params, style: { colors, lineWidth }, ...(isPanel && { panelId }) }
}

function createTemplateId(): string {
  // The random part, up to five base-36 characters, tells apart ids made within the same
  // millisecond.
  return `tpl-${Date.now()}-${Math.random().toString(36).slice(2, 7)}`
}

function fail(messageKey: string): Failure {
  return { success: false, error: t(messageKey) }
}
