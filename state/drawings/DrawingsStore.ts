/**
 * The user's drawings of every instrument, and the preferences of the drawing bar.
 *
 * `drawingsMap` is what is saved; `drawings` is its entry for the main chart's instrument, on which the edit actions
 * work. A chart saves what was drawn on it with `commitDrawingsForKey`, and follows `onDrawingsReplaced` for every
 * change that came from elsewhere. The store is emptied and loaded again whenever the user changes.
 */
import { create } from 'zustand'
import { t } from '#app/i18n/i18n.ts'
import { isSavedDrawing, type DrawingRecord } from '#packages/core/drawings/DrawingRecord.ts'
import { listen } from '#packages/core/lifetime/listen.ts'
import { Listeners } from '#packages/core/lifetime/Listeners.ts'
import type { Release } from '#packages/core/lifetime/Owner.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { Timer } from '#packages/core/lifetime/Timer.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { fieldsOf } from '#packages/core/records/readFields.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { onUserNamespaceChange, persistenceManager } from '#state/persistence/PersistenceManager.ts'
import { registerUserStore } from '#state/persistence/userStores.ts'
import {
  drawingAliasKeys,
  findDrawings,
  NO_DRAWINGS,
  storedDrawingsKey,
  type DrawingsMap,
  type Market,
} from './drawingKeys.ts'
import type { DrawingSliceAccess, DrawingsState } from './DrawingsState.ts'
import { EMPTY_HISTORY } from './editing/drawingUndo.ts'
import { createDrawingEditSlice, selectionOf } from './editing/editSlice.ts'
import { createDrawingSelectionSlice } from './editing/selectionSlice.ts'
import { readTombstones } from './editing/tombstones.ts'
import { DrawingsCache } from './storage/DrawingsCache.ts'
import { readDrawingRecoveryArea } from './storage/recoveryArea.ts'
import { createDrawingToolSlice, readToolPreferences } from './toolSlice.ts'

const PREFERENCES_KEY = 'drawing-storage'
const LOAD_RETRY_MS = 5000
const PREFERENCE_FIELDS = Object.keys(readPreferences({})) as (keyof DrawingsState)[]

const log = createLogger('DrawingsStore')

/** The instruments that had drawings at some time since the load. Only for these is an empty list known to be meant. */
export const seenDrawingKeys = new Set<string>()

const replacements = new Listeners<[key: string, list: DrawingRecord[]]>('drawings', log)
const commits = new Listeners<[key: string, source: string | undefined]>('drawings commit', log)
const loadRetry = new Timer()
/** Present once the current user's drawings have been read. */
let cache: DrawingsCache | undefined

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
onStartFresh(forgetUser)
onUserNamespaceChange(() => {
  cache?.rescue()
  forgetUser()
})
if (typeof document !== 'undefined') {
  listen(window, 'pagehide', () => cache?.rescue())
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
  saveLocally(cache, key, list.every(isSavedDrawing) ? list : list.filter(isSavedDrawing))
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
  const opened = new DrawingsCache(context, showMerged)
  try {
    const stored = await persistenceManager.load(PREFERENCES_KEY, { context, throwOnError: true })
    const drawingsMap = await opened.load()
    if (cache || !persistenceManager.isCurrent(context)) return
    cache = opened
    log.info(`drawingsMap 从本地缓存恢复 ${Object.keys(drawingsMap).length} 个 symbol`)
    const restored = withRecoveryArea(drawingsMap)
    for (const [key, list] of Object.entries(restored.drawingsMap)) if (list.length > 0) seenDrawingKeys.add(key)
    const drawings = findDrawings(restored.drawingsMap, getState().drawingsKey)
    setState({ ...readPreferences(fieldsOf(stored)['state']), ...restored, drawings, isLoaded: true })
  } catch (error) {
    if (!persistenceManager.isCurrent(context)) return
    log.warn('drawingsMap 本地缓存加载失败:', messageOf(error))
    eventBus.emit('store:toast', { type: 'warning', message: t('stateUi.drawing.notLoaded') })
    loadRetry.start(LOAD_RETRY_MS, () => void restoreDrawingsFromLocalCache())
  }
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
}

function fileList(key: string, list: DrawingRecord[]): void {
  if (list.length > 0) seenDrawingKeys.add(key)
  setState(({ drawingsMap, drawingsKey }) => ({
    drawingsMap: { ...drawingsMap, [key]: list },
    ...(key === drawingsKey && { drawings: list }),
  }))
}

/** Drafts that never reached the cloud replace the cache's lists, and are unsent or in conflict as they were. */
function withRecoveryArea(drawingsMap: DrawingsMap): Partial<DrawingsState> & { drawingsMap: DrawingsMap } {
  const area = readDrawingRecoveryArea(persistenceManager.getNamespace())
  if (!area || area.pending.length + area.conflicts.length === 0) return { drawingsMap }
  log.info(`绘图恢复区恢复 ${Object.keys(area.drawingsMap).length} 个 symbol 的未保存草稿/冲突`)
  return {
    drawingsMap: { ...drawingsMap, ...area.drawingsMap },
    lastSavedVersions: area.lastSavedVersions,
    pendingDrawingSyncKeys: area.pending,
    drawingSyncConflicts: area.conflicts,
  }
}

function readPreferences(stored: unknown) {
  return { ...readToolPreferences(stored), ...readTombstones(stored) }
}

function savePreferences(state: DrawingsState, before: DrawingsState): void {
  if (!state.isLoaded || !before.isLoaded || PREFERENCE_FIELDS.every((field) => state[field] === before[field])) return
  const preferences = Object.fromEntries(PREFERENCE_FIELDS.map((field) => [field, state[field]]))
  void persistenceManager.persist(PREFERENCES_KEY, { state: preferences, version: 0 })
}

function forgetUser(): void {
  cache = undefined
  loadRetry.clear()
  seenDrawingKeys.clear()
}
