// Which settings are open, and what lies over a chart. The page's start imports this file, so it loads no screen.
import { create } from 'zustand'
import { lazyLayer, type ChartLayer, type LayerSituation } from '#chart/host/layers/ChartLayer.ts'
import {
  advancedIndicatorOf,
  type AdvancedIndicatorType,
} from '#chart/indicators/catalogue/advancedIndicatorCatalog.ts'
import { canShowSettings, tellIfUnseen } from '#features/indicators/indicatorScreens.ts'
import { releaseAll, type Release } from '#packages/core/lifetime/Owner.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { isAnalysisShown } from '#state/analyses/analysisEntries.ts'
import { onUserNamespaceChange } from '#state/persistence/PersistenceManager.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { setAdvancedIndicatorVisible } from '#state/workspace/charts/indicatorSlice.ts'

/** These are of little use until they have been looked at, so switching one on opens its settings. */
const OPENS_WHEN_SHOWN = ['DOW_THEORY', 'RESONANCE', 'DIVERGENCE_PANEL']

interface OpenAnalysis {
  /** The analysis whose settings are open. */
  type: string | null
  /** Whether they opened because the user has just switched the analysis on. */
  isSwitchedOn: boolean
}

export const useOpenAnalysis = create<OpenAnalysis>(() => ({ type: null, isSwitchedOn: false }))

export const ANALYSIS_LAYERS: readonly ChartLayer[] = [
  layerOf('DIVERGENCE_PANEL', () => import('#chart/host/analyses/DivergenceRuntimeHost.ts'), 'DivergenceRuntimeHost'),
  layerOf('PATTERNS', () => import('#chart/host/analyses/PatternRuntimeHost.ts'), 'PatternRuntimeHost'),
  layerOf('WYCKOFF', () => import('#chart/host/analyses/WyckoffRuntimeHost.ts'), 'WyckoffRuntimeHost'),
  layerOf('RESONANCE', () => import('./resonance/ResonanceLayer.tsx'), 'ResonanceLayer'),
  layerOf('DOW_THEORY', () => import('./dow/DowTheoryLayer.tsx'), 'DowTheoryLayer'),
  {
    ...layerOf('CHANLUN', () => import('./chanlun/ChanLunExplainPanel.tsx'), 'ChanLunExplainHost'),
    inCompact: undefined,
  },
  {
    id: 'analysis-settings',
    when: ({ isActive }) => isActive,
    useIsNeeded: () => useOpenAnalysis(({ type }) => type !== null),
    Layer: lazyLayer(
      () => import('./sheet/AnalysisSettingsHost.tsx'),
      'AnalysisSettingsHost',
      'toolbar.moreMenu.ariaLabel',
    ),
  },
]

onStartFresh(closeAnalysisSettings)

export function startAnalysisScreens(): Release {
  return releaseAll(
    eventBus.on('advanced-indicator:open-settings', ({ type }) => openAnalysisSettings(type)),
    onUserNamespaceChange(closeAnalysisSettings),
    // Nothing shows them there, and they would come back with the candles.
    useAppStore.subscribe((state) => {
      if (useOpenAnalysis.getState().type !== null && !canShowSettings(state)) closeAnalysisSettings()
    }),
  )
}

export function openAnalysisSettings(type: string, { isSwitchedOn = false } = {}): void {
  if (advancedIndicatorOf(type)?.hasSettings && canShowSettings(useAppStore.getState()))
    useOpenAnalysis.setState({ type, isSwitchedOn })
}

export function closeAnalysisSettings(): void {
  useOpenAnalysis.setState({ type: null, isSwitchedOn: false })
}

/** What the user's switch does, in the research menu and in the phone's list. */
export function toggleAnalysis(type: string): void {
  const workspace = useAppStore.getState()
  // A hidden entry would keep its row in the legend. Only the eye in that row hides one.
  if (isAnalysisShown(type)) return workspace.removeIndicator(type)
  setAdvancedIndicatorVisible(workspace, type, true)
  tellIfUnseen(type)
  if (OPENS_WHEN_SHOWN.includes(type)) openAnalysisSettings(type, { isSwitchedOn: true })
  if (type === 'RESONANCE') void showLamp()
}

/** The switch of the analysis brings its lamp along, also when an earlier visit has hidden it. */
export async function showLamp(): Promise<void> {
  const { ResonancePanelStore } = await import('#state/analyses/ResonancePanelStore.ts')
  // The store may have loaded just now, and would then replace the change with what it reads.
  await ResonancePanelStore.persist.rehydrate()
  ResonancePanelStore.getState().setShowFloatingLamp(true)
}

function layerOf<Name extends string>(
  type: AdvancedIndicatorType,
  loader: Parameters<typeof lazyLayer<Name>>[0],
  exportName: Name,
): ChartLayer {
  const { feature, labelKey } = advancedIndicatorOf(type)!
  const when = ({ workspace }: LayerSituation) => isAnalysisShown(type, workspace)
  return { id: type, feature, when, inCompact: true, Layer: lazyLayer(loader, exportName, labelKey) }
}
