/*
 * Keeps the voting configuration together with a snapshot per chart in one store, and hands only
 * the configuration to persistence. Setters describe a change as a patch for `configure`, which
 * compares before it writes; changes to voters pass through `changeVoters` on the way. The initial
 * state, a stored value and a reset are all built by `readResonanceConfig`, so they share the same
 * defaults and repairs. `enabled` is not taken from the stored value: it is read from the
 * indicator list whenever a configuration is built, and the subscription made at module load
 * passes on later changes.
 */
import { create } from 'zustand'
import { persist } from 'zustand/middleware'
import {
  buildDefaultMountedIndicators,
  EMPTY_RESONANCE_SNAPSHOT,
  isSameResonanceSnapshot,
  type MountedResonanceIndicator,
  type ResonanceSnapshot,
} from '#packages/core/analysis/resonance.ts'
import { clampResonanceThreshold } from '#packages/core/analysis/resonanceThreshold.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { isSameStoredValue } from '#packages/core/records/isSameStoredValue.ts'
import { fieldsOf, listOf } from '#packages/core/records/readFields.ts'
import { readStoredJson } from '#state/persistence/storedJson.ts'
import { registerUserStore, userStoreOptions } from '#state/persistence/userStores.ts'
import { followAnalysisEntry, isAnalysisShown } from './analysisEntries.ts'

/** Earlier versions kept the expanded rows apart from the configuration. */
const LEGACY_EXPANDED_KEY = 'resonance-panel-expanded-by-type'

export interface ResonancePanelConfig {
  enabled: boolean
  threshold: number
  showFloatingLamp: boolean
  mountedIndicators: readonly MountedResonanceIndicator[]
  canvasMarkers: { enabled: boolean }
  watchlistEnabled: boolean
  /** The sort does not outlive the page. */
  uiState: { expandedByType: Record<string, true>; watchlistSortActive?: boolean }
}

interface ResonancePanelState {
  config: ResonancePanelConfig
  /** The vote on the last bar of each chart that runs one. */
  chartRuntimeById: Record<string, ResonanceSnapshot>
  setEnabled: (enabled: boolean) => void
  setThreshold: (threshold: number) => void
  setShowFloatingLamp: (isShown: boolean) => void
  setCanvasMarkersEnabled: (enabled: boolean) => void
  setWatchlistEnabled: (enabled: boolean) => void
  setWatchlistSortActive: (isActive: boolean) => void
  setIndicatorExpanded: (type: string, isExpanded: boolean) => void
  /** Returns false when the type is not mounted. */
  toggleIndicator: (type: string) => boolean
  /** Passing undefined removes the override. */
  setRuleOverride: (type: string, key: string, value: number | undefined) => void
  resetRuleOverrides: (type: string) => void
  enableAllIndicators: () => void
  disableAllIndicators: () => void
  /** Leaves `enabled` as it is. */
  resetConfig: () => void
  setChartRuntimeSnapshot: (chartId: string, snapshot: ResonanceSnapshot) => void
  clearChartRuntimeSnapshot: (chartId: string) => void
}

/** Which indicators vote, and how they have voted. The configuration follows the account. */
export const ResonancePanelStore = create<ResonancePanelState>()(
  persist(
    (set, get) => {
      // The merge is shallow, so a patch for `uiState` or `canvasMarkers` must carry the whole
      // nested object. When the comparison finds no difference, nothing is set and subscribers are
      // not notified.
      const configure = (patch: Partial<ResonancePanelConfig>) => {
        const config = { ...get().config, ...patch }
        if (!isSameStoredValue(config, get().config)) set({ config })
      }
      // Without `only`, the change applies to every voter. With a type that is not mounted, each
      // voter is passed through as it is.
      const changeVoters = (change: (voter: MountedResonanceIndicator) => MountedResonanceIndicator, only?: string) => {
        const mounted = get().config.mountedIndicators
        configure({ mountedIndicators: mounted.map((voter) => (!only || voter.type === only ? change(voter) : voter)) })
      }
      return {
        config: readResonanceConfig(undefined),
        chartRuntimeById: {},
        setEnabled: (enabled) => configure({ enabled }),
        setThreshold: (threshold) => configure({ threshold: clampResonanceThreshold(threshold) }),
        setShowFloatingLamp: (showFloatingLamp) => configure({ showFloatingLamp }),
        setCanvasMarkersEnabled: (enabled) => configure({ canvasMarkers: { enabled } }),
        setWatchlistEnabled: (watchlistEnabled) => configure({ watchlistEnabled }),
        // Spreading the old `uiState` keeps the expanded rows. `readResonanceConfig` does not copy
        // this flag, which is why neither a reload nor a reset brings it back.
        setWatchlistSortActive: (watchlistSortActive) =>
          configure({ uiState: { ...get().config.uiState, watchlistSortActive } }),
        // Collapsing writes false first, and `onlyTrue` then drops the key: `{ MA: true }` becomes
        // `{ MA: false }` and ends as `{}`.
        setIndicatorExpanded(type, isExpanded) {
          const { uiState } = get().config
          configure({
            uiState: { ...uiState, expandedByType: onlyTrue({ ...uiState.expandedByType, [type]: isExpanded }) },
          })
        },
        toggleIndicator(type) {
          changeVoters((voter) => ({ ...voter, enabled: !voter.enabled }), type)
          // The answer says whether the type is mounted, not whether the voter is now on.
          return get().config.mountedIndicators.some((voter) => voter.type === type)
        },
        // An undefined value removes the override because `withOverrides` keeps only finite
        // numbers: `{ confirmBars: 3 }` patched with undefined loses the key, and with it the
        // whole `ruleOverrides` field.
        setRuleOverride: (type, key, value) =>
          changeVoters((voter) => withOverrides(voter, { ...voter.ruleOverrides, [key]: value }), type),
        resetRuleOverrides: (type) => changeVoters((voter) => withOverrides(voter, {}), type),
        enableAllIndicators: () => changeVoters((voter) => ({ ...voter, enabled: true })),
        disableAllIndicators: () => changeVoters((voter) => ({ ...voter, enabled: false })),
        // `enabled` comes after the spread so that the present value wins over the one just read.
        resetConfig: () => configure({ ...readResonanceConfig(undefined), enabled: get().config.enabled }),
        setChartRuntimeSnapshot(chartId, snapshot) {
          const { chartRuntimeById } = get()
          // Keeping the old object for an equal snapshot spares the components that select it a
          // render.
          if (isSameResonanceSnapshot(chartRuntimeById[chartId], snapshot)) return
          set({ chartRuntimeById: { ...chartRuntimeById, [chartId]: snapshot } })
        },
        clearChartRuntimeSnapshot(chartId) {
          const { [chartId]: cleared, ...chartRuntimeById } = get().chartRuntimeById
          if (cleared) set({ chartRuntimeById })
        },
      }
    },
    {
      ...userStoreOptions<{ config: ResonancePanelConfig }>('resonance-panel-storage'),
      version: 1,
      // The snapshots stay out of storage, so they start empty on each page.
      partialize: ({ config }) => ({ config }),
      // The configuration is rebuilt from the stored fields instead of being laid over the current
      // one, while the actions and snapshots of `state` are kept.
      merge: (stored, state) => ({ ...state, config: readResonanceConfig(fieldsOf(stored)['config']) }),
    },
  ),
)

registerUserStore(ResonancePanelStore)
// The subscription reports changes only; the state of the entry before this point is covered by
// `readResonanceConfig`.
followAnalysisEntry('RESONANCE', (isShown) => ResonancePanelStore.getState().setEnabled(isShown))

export function useResonanceSnapshot(chartId: string): ResonanceSnapshot {
  // The fallback has to be a shared constant, since a new object on each call would look like a
  // change to the selector.
  return ResonancePanelStore(({ chartRuntimeById }) => chartRuntimeById[chartId] ?? EMPTY_RESONANCE_SNAPSHOT)
}

/** The voters come back in their canonical order. One that the stored list lacks joins it switched off. */
function readResonanceConfig(stored: unknown): ResonancePanelConfig {
  const { threshold, showFloatingLamp, mountedIndicators, canvasMarkers, watchlistEnabled, uiState } = fieldsOf(stored)
  const storedVoters = listOf(mountedIndicators).map(fieldsOf)
  // The older key is consulted only when something was stored without `expandedByType`. A first
  // start or a reset passes undefined and so never revives the old rows, and a stored empty object
  // also counts as an answer.
  const expanded = fieldsOf(uiState)['expandedByType'] ?? (stored && readStoredJson(LEGACY_EXPANDED_KEY))
  return {
    // The store loads late, so it may have missed a change of the entry.
    enabled: isAnalysisShown('RESONANCE'),
    threshold: clampResonanceThreshold(threshold),
    showFloatingLamp: showFloatingLamp !== false,
    mountedIndicators: buildDefaultMountedIndicators().map((initial) => {
      // Walking the defaults and looking up each type fixes the order and leaves out stored types
      // that have no default. If a type is stored twice, the first one counts.
      const voter = storedVoters.find(({ type }) => type === initial.type)
      if (voter)
        return withOverrides(
          { type: initial.type, enabled: voter['enabled'] === true },
          fieldsOf(voter['ruleOverrides']),
        )
      // A stored list without this voter means off, but when there is no list at all the default
      // stands unchanged.
      return Array.isArray(mountedIndicators) ? { ...initial, enabled: false } : initial
    }),
    canvasMarkers: { enabled: fieldsOf(canvasMarkers)['enabled'] === true },
    watchlistEnabled: watchlistEnabled === true,
    uiState: { expandedByType: onlyTrue(fieldsOf(expanded)) },
  }
}

function withOverrides(
  { type, enabled }: MountedResonanceIndicator,
  overrides: Record<string, unknown>,
): MountedResonanceIndicator {
  // Null, undefined, text and NaN are dropped here: `{ longThreshold: 60, shortThreshold: null }`
  // becomes `{ longThreshold: 60 }`.
  const entries = Object.entries(overrides).filter((entry): entry is [string, number] => isFiniteNumber(entry[1]))
  // Spreading false adds nothing, so a voter without overrides has no `ruleOverrides` key instead
  // of an empty object.
  return { type, enabled, ...(entries.length > 0 && { ruleOverrides: Object.fromEntries(entries) }) }
}

/**
 * Only the literal true passes; a stored 1 or "true" is dropped along with false.
 */
function onlyTrue(flags: Record<string, unknown>): Record<string, true> {
  return Object.fromEntries(Object.keys(flags).flatMap((key) => (flags[key] === true ? [[key, true]] : [])))
}
