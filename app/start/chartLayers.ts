// What the features lay over every chart. This file is part of the first script, so a row names its code only in a loader.
import { lazyWithRetry } from '#app/kit/loading/lazyWithRetry.tsx'
import { provideAskParts, type AskParts } from '#chart/host/askParts.ts'
import { lazyLayer, provideChartLayers, type ChartLayer } from '#chart/host/layers/ChartLayer.ts'
import { provideLegendParts, type LegendParts } from '#chart/host/legend/legendParts.ts'
import { provideMarksSource } from '#chart/host/marksSource.ts'
import { ADVANCED_INDICATOR_CATALOG } from '#chart/indicators/catalogue/advancedIndicatorCatalog.ts'
import { ANALYSIS_LAYERS } from '#features/analyses/analysisScreens.ts'
import {
  openIndicatorPicker,
  openIndicatorSettings,
  useIndicatorScreens,
} from '#features/indicators/indicatorScreens.ts'
import { createDragonMarksState } from '#features/rankings/dragon/marks/createDragonMarksState.ts'
import { TRAINING_LAYERS } from '#features/training/trainingScreens.ts'
import { hasEditionFeature } from '#packages/core/markets/edition.ts'
import { useAreScriptsUsed } from './duties/scriptLibrary.ts'

/**
 * The conditions of a layer have to stand here and not in its own module, which arrives only
 * through the loader.
 */
const CHART_LAYERS: readonly ChartLayer[] = [
  ...ANALYSIS_LAYERS,
  ...TRAINING_LAYERS,
  {
    id: 'scripts',
    inCompact: true,
    Layer: lazyLayer(() => import('#scripts/chart/ChartScripts.tsx'), 'ChartScripts', 'scriptingUi.chart.layer'),
    useIsNeeded: useAreScriptsUsed,
  },
  {
    id: 'agent-marks',
    inCompact: true,
    // Only null keeps this layer out. Drawings that are present but empty let it in.
    when: ({ status }) => status.drawings !== null,
    Layer: lazyLayer(() => import('#agent/chart-layer/AiLayerChip.tsx'), 'AiLayerChip', 'chartUi.aiLayer.aria', 'view'),
  },
  {
    id: 'indicator-settings',
    Layer: lazyLayer(
      () => import('#features/indicators/settings/IndicatorSettingsDialogHost.tsx'),
      'IndicatorSettingsDialogHost',
      'chartUi.indicator.settingsTitle',
    ),
    // The dialog belongs to the one chart whose indicator is being edited. With
    // `editing.chartIndex` 1, chart 1 gets true and chart 0 false; with nothing being edited,
    // undefined equals no index.
    useIsNeeded: (chartIndex) => useIndicatorScreens(({ editing }) => editing?.chartIndex === chartIndex),
  },
]

/**
 * The openers are plain functions and come with the first script, while the badge and the menu
 * load on their own. In `analysesWithSettings`, `flatMap` filters and maps at once: an empty array
 * adds nothing, so an entry without settings drops out and the others leave their `type`.
 */
const LEGEND_PARTS: LegendParts = {
  openPicker: openIndicatorPicker,
  onEditIndicator: openIndicatorSettings,
  analysesWithSettings: ADVANCED_INDICATOR_CATALOG.flatMap(({ type, hasSettings }) => (hasSettings ? type : [])),
  TemplateBadge: lazyWithRetry(
    () => import('#features/indicators/templates/ActiveIndicatorTemplateBadge.tsx'),
    'ActiveIndicatorTemplateBadge',
    { displayKey: 'chartUi.indicator.templateSaveCurrent' },
  ),
  Menu: lazyWithRetry(
    () => import('#features/indicators/templates/IndicatorTemplateMenu.tsx'),
    'IndicatorTemplateMenu',
    {
      displayKey: 'chartUi.indicator.templateSaveCurrent',
    },
  ),
}

/**
 * The four buttons are separate lazy components over one module, which the browser evaluates only
 * once.
 */
const ASK_PARTS: AskParts = {
  Indicator: askButton('IndicatorAskButton'),
  Comparison: askButton('CompareAskButton'),
  Drawing: askButton('DrawingAskButton'),
  Auction: askButton('AuctionAskButton'),
}

/**
 * Loading this module only builds the tables. The charts get them through this call.
 */
export function startChartLayers(): void {
  provideAskParts(ASK_PARTS)
  provideChartLayers(CHART_LAYERS)
  provideLegendParts(LEGEND_PARTS)
  // The function is handed over uncalled, so no marks state is created here. Without the edition's
  // feature, no source is provided at all.
  if (hasEditionFeature('dragon-tiger')) provideMarksSource(createDragonMarksState)
}

/**
 * The union ties each row to an export by name, so a misspelled one fails the type check.
 */
function askButton<Name extends 'IndicatorAskButton' | 'CompareAskButton' | 'DrawingAskButton' | 'AuctionAskButton'>(
  name: Name,
) {
  // The path stays a literal, which lets the bundler split the module off; only the export's name
  // varies.
  return lazyWithRetry(() => import('#agent/asking/objects/chartAskButtons.tsx'), name, 'askAi.scene.any')
}
