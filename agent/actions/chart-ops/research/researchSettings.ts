// Where the settings of each analysis lie. Those that load late are read from storage first.
import { packVolumeProfileParams, unpackVolumeProfileParams } from '#chart/indicators/catalogue/volumeProfilePacking.ts'
import type { ResearchToolOp } from '#packages/core/agent/actions/ChartOp.ts'
import type { DivergencePanelConfig } from '#packages/core/analysis/divergence.ts'
import { DivergencePanelStore } from '#state/analyses/DivergencePanelStore.ts'
import { PatternRecognitionStore } from '#state/analyses/recognitionStores.ts'
import { ResonancePanelStore } from '#state/analyses/ResonancePanelStore.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'

type Settings = Readonly<Record<string, unknown>>

export interface ResearchSettings {
  read(): Settings
  /** Takes the changed settings only. */
  write(changes: Settings): void
  /** Resolves when the settings are those that the user has stored. */
  ready?(): Promise<unknown>
}

interface LateStore {
  persist: { hasHydrated(): boolean; rehydrate(): Promise<void> | void }
}

const workspace = useAppStore.getState

/** The store may have been imported just now, and would replace a change with what it reads. */
const readyWhenRead = (store: LateStore) => async () => {
  // A store that has been read already is not read again. Callers have to await this before read
  // and write, as configureResearchTool does.
  if (!store.persist.hasHydrated()) await store.persist.rehydrate()
}

/**
 * A tool without an entry has no settings to change: configureResearchTool then throws
 * invalid_params, and restoreResearchConfig returns 0.
 */
const SETTINGS: Partial<Record<ResearchToolOp['tool'], ResearchSettings>> = {
  CHANLUN: {
    read: () => ({ ...workspace().chanLunParams }),
    write: (changes) => workspace().updateChanLunParams(changes),
  },
  SMC: { read: () => workspace().smcParams, write: (changes) => workspace().updateSMCParams(changes) },
  DOW_THEORY: {
    read: () => workspace().dowTheoryParams,
    write: (changes) => workspace().updateDowTheoryParams(changes),
  },
  PATTERNS: {
    read: () => ({ ...PatternRecognitionStore.getState().params }),
    write: (changes) => PatternRecognitionStore.getState().updateParams(changes),
    ready: readyWhenRead(PatternRecognitionStore),
  },
  RESONANCE: {
    read() {
      const { threshold, showFloatingLamp, canvasMarkers } = ResonancePanelStore.getState().config
      // The store has an object for canvasMarkers, while callers see a plain boolean. Read and
      // write must agree on this form, since configureResearchTool reads the settings back and
      // compares them with what it wrote.
      return { threshold, showFloatingLamp, canvasMarkers: canvasMarkers.enabled }
    },
    write({ threshold, showFloatingLamp, canvasMarkers }) {
      const store = ResonancePanelStore.getState()
      // Compared with undefined, because 0 and false are values too. With { showFloatingLamp:
      // false }, only the setter of the lamp is called.
      if (threshold !== undefined) store.setThreshold(threshold as number)
      if (showFloatingLamp !== undefined) store.setShowFloatingLamp(showFloatingLamp as boolean)
      if (canvasMarkers !== undefined) store.setCanvasMarkersEnabled(canvasMarkers as boolean)
    },
    ready: readyWhenRead(ResonancePanelStore),
  },
  DIVERGENCE_PANEL: {
    read() {
      // The list goes by another name outside the store, and write turns divergenceIndicators back
      // into enabledIndicatorTypes.
      const { enabledIndicatorTypes, ...config } = DivergencePanelStore.getState().config
      return { ...config, divergenceIndicators: enabledIndicatorTypes }
    },
    write({ divergenceIndicators, ...changes }) {
      const patch: Partial<DivergencePanelConfig> = changes
      // An empty array is truthy and is written as an empty list. Without the setting, the patch
      // has no such key, and the list isn't touched.
      if (divergenceIndicators) patch.enabledIndicatorTypes = divergenceIndicators as string[]
      DivergencePanelStore.getState().updateConfig(patch)
    },
    ready: readyWhenRead(DivergencePanelStore),
  },
  VOLUME_PROFILE: {
    read: () => ({ ...unpackVolumeProfileParams(profileParams()) }),
    write(changes) {
      // The parameters are packed as a whole, so a change is laid over all the unpacked ones
      // first. Packing the changes alone would lose the settings that they don't name.
      const params = packVolumeProfileParams({ ...unpackVolumeProfileParams(profileParams()), ...changes })
      workspace().updateIndicator('VOLUME_PROFILE', { params })
    },
  },
}

export function researchToolSettings(tool: ResearchToolOp['tool']): ResearchSettings | undefined {
  return SETTINGS[tool]
}

function profileParams() {
  // Undefined when the list of indicators has no entry for it.
  return workspace().indicators.find(({ type }) => type === 'VOLUME_PROFILE')?.params
}
