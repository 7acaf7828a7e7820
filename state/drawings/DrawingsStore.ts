// The user's drawings of every instrument, and the preferences of the drawing bar.
//
// `drawingsMap` is what is saved; `drawings` is its entry for the main chart's instrument, on which the edit actions
// work. A chart saves what was drawn on it with `commitDrawingsForKey`, and follows `onDrawingsReplaced` for every
// change that came from elsewhere. The store is emptied and loaded again whenever the user changes.
import { create } from 'zustand'
import { t } from '#app/i18n/i18n.ts'
import { isDetachedChartWindow } from '#app/platform/bridge/desktopBridge.ts'
import { applyDrawingChanges } from '#packages/core/drawings/drawingLists.ts'
import { isSavedDrawing, type DrawingRecord } from '#packages/core/drawings/DrawingRecord.ts'
import { listen } from '#packages/core/lifetime/listen.ts'
import { Listeners } from '#packages/core/lifetime/Listeners.ts'
import type { Release } from '#packages/core/lifetime/Owner.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { Timer } from '#packages/core/lifetime/Timer.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { isSameJson } from '#packages/core/records/isSameJson.ts'
import { fieldsOf } from '#packages/core/records/readFields.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { onUserNamespaceChange, persistenceManager } from '#state/persistence/PersistenceManager.ts'
import { registerUserStore } from '#state/persistence/userStores.ts'
import { applyOverlay, forgetOverlays, recordOverlay, reportCommit } from './chartWindowDrawings.ts'
import { BACKGROUND } from './cloud/drawingsApi.ts'
import { DrawingsCloud } from './cloud/DrawingsCloud.ts'
import { drawingAliasKeys, findDrawings, NO_DRAWINGS, storedDrawingsKey, type Market } from './drawingKeys.ts'
import type { DrawingCloudSlice, DrawingSliceAccess, DrawingsState } from './DrawingsState.ts'
import { EMPTY_HISTORY } from './editing/drawingUndo.ts'
import { createDrawingEditSlice, selectionOf } from './editing/editSlice.ts'
import { createDrawingSelectionSlice } from './editing/selectionSlice.ts'
import { readTombstones } from './editing/tombstones.ts'
import { DrawingsCache } from './storage/DrawingsCache.ts'
import { createDrawingToolSlice, readToolPreferences } from './toolSlice.ts'

export const PREFERENCES_KEY = 'drawing-storage'
const LOAD_RETRY_MS = 5000
const PREFERENCE_FIELDS = Object.keys(readPreferences({})) as (keyof DrawingsState)[]

const log = createLogger('DrawingsStore')

/** The instruments that had drawings at some time since the load. Only for these is an empty list known to be meant. */
const seenDrawingKeys = new Set<string>()

const replacements = new Listeners<[key: string, list: DrawingRecord[]]>('drawings', log)
const commits = new Listeners<[key: string, source: string | undefined]>('drawings commit', log)
const loadRetry = new Timer()
/** Present once the current user's drawings have been read. */
let cache: DrawingsCache | undefined
let cloud: DrawingsCloud | undefined

export const useDrawingsStore = create<DrawingsState>()((setState, get) => {
  const set: DrawingSliceAccess['set'] = (patch) => {
    if (Object.entries(patch).some(([field, value]) => value !== get()[field as keyof DrawingsState])) setState(patch)
  }
  const access = { get, set, edit }
  return {
    isLoaded: false,
    drawings: NO_DRAWINGS,
    drawingsKey: '',
    drawingsMap: {},
    copiedDrawings: [],
    symbolHistoryMap: {},
    lastSavedVersions: {},
    pendingDrawingSyncKeys: [],
    drawingSyncConflicts: [],
    ...selectionOf([]),
    ...EMPTY_HISTORY,
    ...readTombstones({}),
    ...createDrawingEditSlice(access),
    ...createDrawingSelectionSlice(access),
    ...createDrawingToolSlice(access),
    ...createDrawingCloudSlice(),
    loadDrawingsForSymbol,
    saveDrawingsForSymbol(code, market, source) {
      const { drawingsKey, drawings } = get()
      if (drawingsKey === storedDrawingsKey(code, market)) commitDrawingsForKey(drawingsKey, drawings, source)
    },
  }
})

const { getState, setState } = useDrawingsStore

registerUserStore(Object.assign(useDrawingsStore, { persist: { rehydrate: restoreDrawingsFromLocalCache } }))
useDrawingsStore.subscribe(savePreferences)
eventBus.on('persistence:cloud-written', ({ key }) => key === PREFERENCES_KEY && void takeInStars())
onStartFresh(forgetUser)
onUserNamespaceChange(() => {
  cache?.rescue()
  forgetUser()
})
if (typeof document !== 'undefined') {
  listen(window, 'pagehide', () => cache?.rescue())
  listen(window, 'storage', (event) => {
    cache?.followOtherTab(event)
    cloud?.followOtherTab(event)
  })
  listen(document, 'visibilitychange', () => document.hidden && cache?.rescue())
}

export function hasHydrated(): boolean {
  return getState().isLoaded
}

/** Calls back each time a user's drawings have been loaded. */
export function onFinishHydration(listener: () => void): Release {
  return useDrawingsStore.subscribe((state, before) => state.isLoaded && !before.isLoaded && listener())
}

/** Tells of a list that did not come from a chart of this page, and that the charts of its instrument must show. */
export function onDrawingsReplaced(listener: (key: string, list: DrawingRecord[]) => void): Release {
  return replacements.add(listener)
}

/** Tells of every list that was changed on this page, once it is in `drawingsMap`. */
export function onDrawingsCommitted(listener: (key: string, source: string | undefined) => void): Release {
  return commits.add(listener)
}

/** Saves a list that was changed on this page. The key is a `storedDrawingsKey`. */
export function commitDrawingsForKey(key: string, list: DrawingRecord[], source?: string): void {
  if (!key || !cache) return
  const saved = list.every(isSavedDrawing) ? list : list.filter(isSavedDrawing)
  if (isDetachedChartWindow()) {
    reportCommit({ key, previous: findDrawings(getState().drawingsMap, key), next: saved })
    cache.save(key, saved)
    fileList(key, saved)
    return commits.emit(key, source)
  }
  const overlaid = applyOverlay(key, saved)
  if (overlaid === saved) saveLocally(cache, key, saved)
  else replaceDrawings(key, overlaid)
  cloud?.commit(key, source)
  commits.emit(key, source)
}

/** Takes a list that was changed elsewhere, as in the cloud: it is kept on this device, and handed to the charts. */
export function replaceDrawings(key: string, list: DrawingRecord[]): void {
  if (!key || !cache) return
  saveLocally(cache, key, list)
  replacements.emit(key, list)
}

/** Reads the current user's drawings, once. After a failure it tries again by itself. */
export async function restoreDrawingsFromLocalCache(): Promise<void> {
  if (cache) return
  const context = persistenceManager.captureNamespaceContext()
  try {
    // A sign-in changes what is known of the lists, before it changes the lists.
    await persistenceManager.waitForNamespaceMigration(context)
    const opened = new DrawingsCache(context, showMerged)
    const openedCloud = openCloud(opened)
    const stored = await persistenceManager.load(PREFERENCES_KEY, { context, throwOnError: true })
    const drawingsMap = await opened.load()
    if (cache || !persistenceManager.isCurrent(context)) return
    cache = opened
    cloud = openedCloud
    log.info(`drawingsMap 从本地缓存恢复 ${Object.keys(drawingsMap).length} 个 symbol`)
    const restored = cloud.ledger.restore(drawingsMap)
    for (const [key, list] of Object.entries(restored.drawingsMap)) if (list.length > 0) seenDrawingKeys.add(key)
    const drawings = findDrawings(restored.drawingsMap, getState().drawingsKey)
    setState({ ...readPreferences(fieldsOf(stored)['state']), ...restored, drawings, isLoaded: true })
    void cloud.savePending()
  } catch (error) {
    if (!persistenceManager.isCurrent(context)) return
    log.warn('drawingsMap 本地缓存加载失败:', messageOf(error))
    eventBus.emit('store:toast', { type: 'warning', message: t('stateUi.drawing.notLoaded') })
    loadRetry.start(LOAD_RETRY_MS, () => void restoreDrawingsFromLocalCache())
  }
}

function openCloud(opened: DrawingsCache): DrawingsCloud {
  return new DrawingsCloud(opened.context, {
    get: getState,
    set: (patch) => Object.keys(patch).length > 0 && setState(patch),
    replace: replaceDrawings,
    isSeen: (key) => seenDrawingKeys.has(key),
    flushCache: () => opened.flush(),
    cacheList: (key, list, mayOverwrite) => opened.save(key, list, mayOverwrite),
  })
}

function createDrawingCloudSlice(): DrawingCloudSlice {
  return {
    async fetchDrawingsForSymbol(code, market, source, { onResolution } = {}) {
      const key = storedDrawingsKey(code, market)
      const opened = key ? await loadedCloud() : undefined
      const hasAnswered = (await opened?.fetch(key, source)) ?? false
      onResolution?.(hasAnswered)
      return opened && opened === cloud ? findDrawings(getState().drawingsMap, key) : NO_DRAWINGS
    },

    loadDrawingsFromCloud: async (isCurrent = () => true) => (await loadedCloud())?.loadAll(isCurrent),

    resolveDrawingSyncConflict: async (key, choice) => cloud?.resolve(key, choice),

    async mergeDrawingChanges(code, market, changes) {
      const key = storedDrawingsKey(code, market)
      const opened = key ? await loadedCloud() : undefined
      await opened?.fetch(key, BACKGROUND)
      if (!opened || opened !== cloud) return null
      const before = findDrawings(getState().drawingsMap, key)
      const merged = applyDrawingChanges(before, changes)
      recordOverlay(key, before, changes)
      replaceDrawings(key, merged)
      opened.commit(key)
      // The caller then forgets the changes, so by now they must have been written.
      if (!(await cache?.flush())) throw new Error('The merged drawings could not be stored.')
      const { upserts, deletedIds } = changes
      log.info(
        `合并副窗绘图（${key}）：新增/修改 ${upserts.length} 个，删除 ${new Set(deletedIds).size} 个，合并后 ${merged.length} 个`,
      )
      return merged
    },
  }
}

/** Resolves to nothing when the user changes first, or their drawings cannot be read. */
async function loadedCloud(): Promise<DrawingsCloud | undefined> {
  const context = persistenceManager.captureNamespaceContext()
  await restoreDrawingsFromLocalCache()
  return persistenceManager.isCurrent(context) ? cloud : undefined
}

function edit(patch: Parameters<DrawingSliceAccess['edit']>[0]): void {
  setState(patch)
  const { drawingsKey } = getState()
  commitDrawingsForKey(drawingsKey, patch.drawings)
  if (drawingsKey && cache) replacements.emit(drawingsKey, getState().drawings)
}

function loadDrawingsForSymbol(code: string | undefined, market?: Market): void {
  const { drawingsKey, drawingsMap, history, historyIndex, symbolHistoryMap } = getState()
  const key = storedDrawingsKey(code, market)
  if (key === drawingsKey) return
  const drawings = key ? findDrawings(drawingsMap, key) : NO_DRAWINGS
  const { [key]: filedHistory = EMPTY_HISTORY, ...otherHistories } = symbolHistoryMap
  const leftHistory = drawingsKey !== '' && history.length > 0 && { [drawingsKey]: { history, historyIndex } }
  if (drawings.length > 0) seenDrawingKeys.add(key)
  setState({
    drawingsKey: key,
    drawings,
    ...(drawings.length > 0 && drawingsMap[key] !== drawings && { drawingsMap: { ...drawingsMap, [key]: drawings } }),
    ...selectionOf([]),
    ...filedHistory,
    symbolHistoryMap: { ...otherHistories, ...leftHistory },
  })
}

function saveLocally(into: DrawingsCache, key: string, list: DrawingRecord[]): void {
  const aliases = drawingAliasKeys(key).filter((alias) => Object.hasOwn(getState().drawingsMap, alias))
  for (const name of [key, ...aliases]) {
    into.save(name, list)
    fileList(name, list)
  }
}

function showMerged(key: string, list: DrawingRecord[]): void {
  fileList(key, list)
  replacements.emit(key, list)
  if (!isDetachedChartWindow() && cloud?.ledger.isPending(key)) cloud.commit(key)
}

function fileList(key: string, list: DrawingRecord[]): void {
  if (list.length > 0) seenDrawingKeys.add(key)
  setState(({ drawingsMap, drawingsKey }) => ({
    drawingsMap: { ...drawingsMap, [key]: list },
    ...(key === drawingsKey && { drawings: list }),
  }))
}

function readPreferences(stored: unknown) {
  return { ...readToolPreferences(stored), ...readTombstones(stored) }
}

function savePreferences(state: DrawingsState, before: DrawingsState): void {
  if (!state.isLoaded || !before.isLoaded || PREFERENCE_FIELDS.every((field) => state[field] === before[field])) return
  // Of what a chart window knows here, only the stars are for all: it tells the deletions with its drawings.
  if (isDetachedChartWindow()) {
    const { favoriteTools } = state
    if (favoriteTools !== before.favoriteTools)
      void persistenceManager.persistEntries(PREFERENCES_KEY, { state: { favoriteTools } })
    return
  }
  const preferences = Object.fromEntries(PREFERENCE_FIELDS.map((field) => [field, state[field]]))
  void persistenceManager.persist(PREFERENCES_KEY, { state: preferences, version: 0 })
}

/** This page would write over the stars of another one with its next change. */
async function takeInStars(): Promise<void> {
  const { favoriteTools } = readToolPreferences(fieldsOf(await persistenceManager.load(PREFERENCES_KEY))['state'])
  if (getState().isLoaded && !isSameJson(favoriteTools, getState().favoriteTools)) setState({ favoriteTools })
}

function forgetUser(): void {
  cloud?.dispose()
  cache = cloud = undefined
  forgetOverlays()
  loadRetry.clear()
  seenDrawingKeys.clear()
}
