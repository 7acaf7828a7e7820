import { create } from 'zustand'
import { persist } from 'zustand/middleware'
import {
  normalizeDivergenceConfig,
  type DivergenceHitRate,
  type DivergencePanelConfig,
  type DivergenceRecord,
} from '#packages/core/analysis/divergence.ts'
import { isSameStoredValue } from '#packages/core/records/isSameStoredValue.ts'
import { fieldsOf } from '#packages/core/records/readFields.ts'
import { registerUserStore, userStoreOptions } from '#state/persistence/userStores.ts'
import { followAnalysisEntry, isAnalysisShown } from './analysisEntries.ts'

/** With no indicator at all, switching the tool on would show nothing. */
const FIRST_INDICATORS = ['MACD', 'RSI']

interface DivergencePanelState {
  config: DivergencePanelConfig
  /** The records of each chart, with those that the display switches hide. A chart has none while they are computed anew. */
  chartRuntimeById: Record<string, readonly DivergenceRecord[]>
  /** The first chart's. */
  runtimeWinRates: readonly DivergenceHitRate[]
  updateConfig: (patch: Partial<DivergencePanelConfig>) => void
  toggleIndicator: (type: string) => void
  /** Leaves `enabled` as it is. */
  resetConfig: () => void
  setChartRuntime: (chartId: string, records: readonly DivergenceRecord[]) => void
  clearChartRuntime: (chartId: string) => void
  setRuntimeWinRates: (winRates: readonly DivergenceHitRate[]) => void
}

/** How divergences are looked for, and what was found. The configuration follows the account. */
export const DivergencePanelStore = create<DivergencePanelState>()(
  persist(
    (set, get) => ({
      config: readDivergenceConfig(undefined),
      chartRuntimeById: {},
      runtimeWinRates: [],
      updateConfig(patch) {
        const config = normalizeDivergenceConfig({ ...get().config, ...patch })
        if (!isSameStoredValue(config, get().config)) set({ config })
      },
      toggleIndicator(type) {
        const types = get().config.enabledIndicatorTypes
        get().updateConfig({
          enabledIndicatorTypes: types.includes(type) ? types.filter((each) => each !== type) : [...types, type],
        })
      },
      resetConfig: () => get().updateConfig({ ...readDivergenceConfig(undefined), enabled: get().config.enabled }),
      setChartRuntime(chartId, records) {
        const { chartRuntimeById } = get()
        if (isSameStoredValue(records, chartRuntimeById[chartId])) return
        set({ chartRuntimeById: { ...chartRuntimeById, [chartId]: records } })
      },
      clearChartRuntime(chartId) {
        const { [chartId]: cleared, ...chartRuntimeById } = get().chartRuntimeById
        if (cleared) set({ chartRuntimeById })
      },
      setRuntimeWinRates(runtimeWinRates) {
        if (!isSameStoredValue(runtimeWinRates, get().runtimeWinRates)) set({ runtimeWinRates })
      },
    }),
    {
      ...userStoreOptions<{ config: DivergencePanelConfig }>('divergence-panel-storage'),
      partialize: ({ config }) => ({ config }),
      merge: (stored, state) => ({ ...state, config: readDivergenceConfig(fieldsOf(stored)['config']) }),
    },
  ),
)

registerUserStore(DivergencePanelStore)
followAnalysisEntry('DIVERGENCE_PANEL', (enabled) => DivergencePanelStore.getState().updateConfig({ enabled }))

/** The store loads late, so it may have missed a change of the entry that `enabled` follows. */
function readDivergenceConfig(stored: unknown): DivergencePanelConfig {
  const enabled = isAnalysisShown('DIVERGENCE_PANEL')
  return normalizeDivergenceConfig({ enabledIndicatorTypes: FIRST_INDICATORS, ...fieldsOf(stored), enabled })
}
