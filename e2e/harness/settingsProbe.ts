// A probe for journeys about settings that every window shares. It changes one of each kind through the command that its
// screen calls, and says which of them the page has. The pins and the order of the watchlist belong to a component, so
// the probe stores them as that does.
import { newScriptId } from '#scripts/library/SavedScript.ts'
import { useScriptStore } from '#scripts/library/store/ScriptStore.ts'
import { useDrawingsStore } from '#state/drawings/DrawingsStore.ts'
import { drawingSettings } from '#state/drawings/drawingSettings.ts'
import { useDrawingTemplatesStore } from '#state/drawings/DrawingTemplatesStore.ts'
import { DivergencePanelStore } from '#state/analyses/DivergencePanelStore.ts'
import { IndicatorTemplatesStore } from '#state/indicators/IndicatorTemplatesStore.ts'
import { IndicatorUserPresets } from '#state/indicators/IndicatorUserPresets.ts'
import { persistenceManager } from '#state/persistence/PersistenceManager.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { builtinIndicatorId } from '#state/workspace/charts/indicatorLists.ts'

/**
 * The result of `change` is dropped by `changeAll`, while `isChanged` may return a plain value or
 * a promise, since `unchanged` awaits it and looks only at whether it is truthy.
 */
interface Setting {
  change: () => unknown
  isChanged: () => unknown
}

/**
 * Saved entries are found again by this name alone, so a page that already has one under it counts
 * as changed.
 */
const NAME = 'Of the window'
const LINE = { id: 'line', type: 'trendLine', points: [1, 2].map((time) => ({ time, price: 1 })) }
const STYLE = { trendLine: { color: '#123456' } }

/**
 * These hold the getters, not the state, so each call reads the store as it is at that moment.
 */
const workspace = useAppStore.getState
const drawings = useDrawingsStore.getState

/**
 * The keys are the very words that `unchanged` returns.
 */
const SETTINGS: Record<string, Setting> = {
  'an indicator template': {
    change: () =>
      IndicatorTemplatesStore.getState().saveTemplate(NAME, {
        indicators: [{ type: 'MACD', params: {}, style: { colors: [], lineWidth: 1 } }],
      }),
    isChanged: () => IndicatorTemplatesStore.getState().templates.some(({ name }) => name === NAME),
  },
  'an indicator preset': {
    change: () => IndicatorUserPresets.getState().savePreset('RSI', NAME, { period: 9 }),
    isChanged: () => IndicatorUserPresets.getState().presets.some(({ name }) => name === NAME),
  },
  'a starred indicator': {
    // A toggle, so a second `changeAll` in the same state would take the star away again.
    change: () => workspace().toggleFavoriteIndicator(builtinIndicatorId('RSI')),
    isChanged: () => workspace().favoriteIndicators.includes(builtinIndicatorId('RSI')),
  },
  'SMC settings': {
    change: () => workspace().updateSMCParams({ swingLength: 37 }),
    isChanged: () => workspace().smcParams.swingLength === 37,
  },
  'divergence settings': {
    change: () => DivergencePanelStore.getState().toggleIndicator('KDJ'),
    isChanged: () => DivergencePanelStore.getState().config.enabledIndicatorTypes.includes('KDJ'),
  },
  'a default style of drawings': {
    change: () => drawingSettings.write('drawing-style-defaults', STYLE),
    // The content isn't compared with `STYLE`: whatever truthy value is read counts as changed.
    isChanged: () => drawingSettings.read('drawing-style-defaults'),
  },
  'a named style of drawings': {
    change: () => drawingSettings.write('drawing-style-named-templates', { trendLine: [{ id: 's', name: NAME }] }),
    isChanged: () => drawingSettings.read('drawing-style-named-templates'),
  },
  'a starred tool': {
    change: () => drawings().toggleFavoriteTool('trendLine'),
    isChanged: () => drawings().favoriteTools.includes('trendLine'),
  },
  'a set of drawings': {
    change: () => useDrawingTemplatesStore.getState().saveComposition(NAME, [LINE as never]),
    isChanged: () => useDrawingTemplatesStore.getState().compositions.some(({ name }) => name === NAME),
  },
  'the pinned timeframes': {
    change: () => workspace().togglePinnedTimeframe('1w'),
    // The other way round than the starred items: `1w` has to be pinned at the start, and the
    // toggle takes it out. Where it was not pinned, this would say changed before anything
    // happened.
    isChanged: () => !workspace().pinnedTimeframes.includes('1w'),
  },
  'a pinned instrument': {
    change: () => persistenceManager.persist('watchlistPinnedSymbols', ['SH:600519']),
    // Asks the storage and no store, hence the promise. Only `undefined` means unchanged, so even
    // an empty stored list would count as a change.
    isChanged: async () => (await persistenceManager.load('watchlistPinnedSymbols')) !== undefined,
  },
  'the order of markets': {
    change: () => persistenceManager.persist('watchlistMarketSectionOrder', ['crypto']),
    isChanged: async () => (await persistenceManager.load('watchlistMarketSectionOrder')) !== undefined,
  },
}

const probe = {
  /** Saves a script of the user's own, and puts it on the chart. */
  async addScript(title: string): Promise<void> {
    const id = newScriptId()
    const code = `//@version=5\nindicator("${title}", overlay = true)\nplot(close, "${title}")`
    const times = { createdAt: Date.now(), updatedAt: Date.now() }
    const script = { id, title, code, kind: 'indicator', language: 'pine', ...times } as const
    // Goes on only once the store calls `onPersist`, so the script is activated after that.
    // Whatever the callback is given becomes the resolved value and is ignored here.
    await new Promise((onPersist) => useScriptStore.getState().addScript(script, { write: { onPersist } }))
    useScriptStore.getState().activateScript(id)
  },

  /** It doesn't wait for anything to be stored. */
  changeAll() {
    // A change that throws at once keeps those after it from running, whereas the promises of the
    // others are left to themselves.
    for (const { change } of Object.values(SETTINGS)) void change()
  },
  /** Names the settings that are still as they were. */
  async unchanged(): Promise<string[]> {
    // Each check gives an empty list or its own name, and `flat` joins them. If only `1w` is still
    // pinned, the result is `['the pinned timeframes']`. The names keep the order of `SETTINGS`
    // whichever check ends first, and one check that rejects makes the whole call reject.
    const names = Object.entries(SETTINGS).map(async ([name, { isChanged }]) => ((await isChanged()) ? [] : [name]))
    return (await Promise.all(names)).flat()
  },
}

declare global {
  // It has to be `var`, as `let` or `const` would not add a property to the type of `globalThis`.
  var sharedSettings: typeof probe
}

Object.assign(globalThis, { sharedSettings: probe })
