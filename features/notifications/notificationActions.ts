// None of these fails. A call that the service refuses is logged and changes nothing; only a failed page is shown. Alerts
// keep a mark of their own for each hit that was read, and the two are set together.
import { t } from '#app/i18n/i18n.ts'
import { useAlertStore } from '#features/alerts/rules/AlertStore.ts'
import { startVisibilityAwarePoll } from '#market-data/quotes/startVisibilityAwarePoll.ts'
import type { Release } from '#packages/core/lifetime/Owner.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { fieldsOf, listOf } from '#packages/core/records/readFields.ts'
import { trimmedText } from '#packages/core/records/trimmedText.ts'
import type { AppNotification, NotificationPage } from '#packages/core/wire/notifications.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { isSignedIn } from '#services/auth/credentials.ts'
import { apiRequest, type ApiRequestOptions } from '#services/http/apiRequest.ts'
import { ReturnRetry } from '#services/http/readThroughOutage.ts'
import { readStoredJson, writeStoredJson } from '#state/persistence/storedJson.ts'
import { useNotificationStore } from './NotificationStore.ts'

const PAGE_SIZE = 20
const MAX_HELD = 50
const POLL_MS = 60_000
/** After a pushed notice, the count is read again, since an answer that was on its way may have included it. */
const RECOUNT_MS = 1000
const LOCAL_KEY = 'local-notifications'
/** An item that exists only on this device has this as its `userId`. */
const LOCAL_OWNER = 'local'

const log = createLogger('Notifications')
const { getState: state, setState } = useNotificationStore
const isLocal = ({ userId }: AppNotification) => userId === LOCAL_OWNER
const asRead = (item: AppNotification) => (item.read ? item : { ...item, read: true, readAt: new Date().toISOString() })
const pathOf = (id: string) => `/${encodeURIComponent(id)}`
const hitOf = ({ metadata }: AppNotification) => trimmedText(metadata?.['triggerEventId'])

/** Rises at each change of account. An answer that was asked for before is dropped. */
let accountEpoch = 0
let releasePolling: Release | undefined
let recountTimer: ReturnType<typeof setTimeout> | undefined

/** The page that was asked for while another was read. */
let askedMeanwhile: number | undefined
const returnRetry = new ReturnRetry(() => {
  const { panelOpen, failedPage } = state()
  if (panelOpen && failedPage !== null) void loadNotifications(failedPage)
})

onStartFresh(() => {
  stopPolling()
  returnRetry.reset()
  askedMeanwhile = undefined
  accountEpoch++
  setState(useNotificationStore.getInitialState())
})

export function resetNotifications(): void {
  accountEpoch++
  returnRetry.reset()
  askedMeanwhile = undefined
  const items = readLocalNotifications()
  const { panelOpen } = state()
  setState({
    ...useNotificationStore.getInitialState(),
    panelOpen,
    items,
    total: items.length,
    unreadCount: countUnreadLocal(items),
  })
  // What it has asked for until now was another account's, or nobody's.
  if (panelOpen) void loadNotifications()
}

export function readLocalNotifications(): AppNotification[] {
  const stored = readStoredJson(LOCAL_KEY)
  return listOf(Array.isArray(stored) ? stored : fieldsOf(stored)['items']).filter(
    (entry): entry is AppNotification => {
      const { id, type, title, content, createdAt, read, userId } = fieldsOf(entry)
      const hasTexts = [id, type, title, content, createdAt].every((value) => typeof value === 'string')
      return (
        hasTexts && !!id && typeof read === 'boolean' && !!Date.parse(createdAt as string) && userId === LOCAL_OWNER
      )
    },
  )
}

/** Opening always reads the first page: notices that were pushed meanwhile say nothing about the older ones. */
export function setPanelOpen(panelOpen: boolean): void {
  setState({ panelOpen })
  if (!panelOpen) return
  void loadNotifications()
  // Another window may have read them.
  void refreshUnreadCount()
}

export async function loadNotifications(page = 1): Promise<void> {
  setState({ askedPage: page })
  if (state().loading) return void (askedMeanwhile = page)
  setState({ loading: isSignedIn(), error: null, failedPage: null })
  if (!isSignedIn()) return
  const before = state().items
  await ask<NotificationPage>(`?page=${page}&pageSize=${PAGE_SIZE}`, 'GET', {
    onAnswer({ items, pagination }) {
      const pushedMeanwhile = (item: AppNotification) => page === 1 && !before.some(({ id }) => id === item.id)
      const kept = state().items.filter((item) => isLocal(item) || pushedMeanwhile(item))
      const merged = merge(items, kept)
      setItems(merged, state().serverUnreadCount)
      returnRetry.reset()
      setState({ ...pagination, total: pagination.total + merged.filter(isLocal).length, loading: false })
    },
    onFailure(error) {
      log.warn('加载通知列表失败:', error)
      setState({ loading: false, error: t('stateUi.notifications.loadFailed'), failedPage: page })
      returnRetry.after(error)
    },
  })
  const next = askedMeanwhile
  askedMeanwhile = undefined
  if (next !== undefined) await loadNotifications(next)
}

/** Reads the shown page again. Whoever has just turned it stays on the one that is on its way. */
export function reloadNotifications(): Promise<void> {
  const { loading, page, askedPage } = state()
  return loadNotifications(loading ? askedPage : page)
}

export async function refreshUnreadCount(): Promise<void> {
  if (!isSignedIn()) return
  await ask<{ count: number }>('/unread-count', 'GET', {
    onAnswer: ({ count }) => setItems(state().items, count),
    onFailure: (error) => log.debug('刷新未读数失败:', error),
  })
}

export function markRead(id: string): Promise<void> {
  return changeItem(id, { path: `${pathOf(id)}/read`, method: 'POST', failure: '标记已读失败:' }, (item) => [
    asRead(item),
  ])
}

/** Takes the `triggerEventId` of an alert's hit. Its notice may be on a page that has not been read. */
export async function markHitRead(triggerEventId: string): Promise<void> {
  useAlertStore.getState().markHitsRead([triggerEventId])
  const notice = state().items.find((item) => hitOf(item) === triggerEventId)
  if (notice) return notice.read ? undefined : markRead(notice.id)
  await ask(`${pathOf(triggerEventId)}/read`, 'POST', {
    onAnswer: () => void refreshUnreadCount(),
    onFailure: (error) => log.warn('标记已读失败:', error),
  })
}

/** The first notice of the next page has moved up, and belongs to this one. */
export async function remove(id: string): Promise<void> {
  await changeItem(id, { path: pathOf(id), method: 'DELETE', failure: '删除通知失败:' }, () => [])
  const { items, total, page, totalPages } = state()
  if (page < totalPages || (items.length === 0 && total > 0)) await reloadNotifications()
}

export function markAllRead(): Promise<void> {
  return ask('/read-all', 'POST', {
    onAnswer() {
      setItems(state().items.map(asRead), 0)
      const { notifications, markHitsRead } = useAlertStore.getState()
      markHitsRead(notifications.flatMap(({ triggerEventId }) => triggerEventId ?? []))
    },
    onFailure: (error) => log.warn('全部标记已读失败:', error),
  })
}

/** A notice that is held already, as when the stream repeats it after a reconnect, is not counted again. */
export function handleNewNotification(input: Partial<AppNotification>): void {
  const { items, serverUnreadCount, total } = state()
  if (items.some(({ id }) => id === input.id)) return
  const item: AppNotification = {
    userId: '',
    type: 'system',
    title: '',
    content: '',
    relatedType: null,
    relatedId: null,
    metadata: null,
    createdAt: new Date().toISOString(),
    ...input,
    id: input.id || crypto.randomUUID(),
    read: false,
    readAt: null,
  }
  const held = [item, ...items].slice(0, MAX_HELD)
  setItems(held, serverUnreadCount + (isLocal(item) ? 0 : 1))
  setState({ total: Math.max(total + 1, held.length) })
  clearTimeout(recountTimer)
  if (releasePolling) recountTimer = setTimeout(() => void refreshUnreadCount(), RECOUNT_MS)
}

export function startPolling(): void {
  stopPolling()
  void refreshUnreadCount()
  releasePolling = startVisibilityAwarePoll(() => void refreshUnreadCount(), POLL_MS)
}

export function stopPolling(): void {
  clearTimeout(recountTimer)
  releasePolling?.()
  releasePolling = undefined
}

async function changeItem(
  id: string,
  { path, method, failure }: { path: string; method: 'POST' | 'DELETE'; failure: string },
  change: (item: AppNotification) => AppNotification[],
): Promise<void> {
  const find = () => state().items.find((item) => item.id === id)
  // The item is looked up again after the wait, so that two clicks on it lower the count once.
  const apply = () => {
    const { items, serverUnreadCount, total } = state()
    const item = find()
    if (!item) return
    const changed = items.flatMap((held) => (held === item ? change(item) : held))
    setItems(changed, serverUnreadCount - (item.read || isLocal(item) ? 0 : 1))
    setState({ total: Math.max(0, total + changed.length - items.length) })
  }
  const item = find()
  if (item && isLocal(item)) apply()
  else if (item) await ask(path, method, { onAnswer: apply, onFailure: (error) => log.warn(failure, error) })
}

async function ask<Data>(
  path: string,
  method: ApiRequestOptions['method'],
  { onAnswer, onFailure }: { onAnswer: (data: Data) => void; onFailure: (error: unknown) => void },
): Promise<void> {
  const epoch = accountEpoch
  try {
    const data = await apiRequest<Data>(OPERATIONS_ROUTES.notifications + path, { method })
    if (epoch === accountEpoch) onAnswer(data)
  } catch (error) {
    if (epoch === accountEpoch) onFailure(error)
  }
}

function setItems(items: AppNotification[], serverCount: number): void {
  if (items.some(isLocal) || state().items.some(isLocal)) writeStoredJson(LOCAL_KEY, { items: items.filter(isLocal) })
  useAlertStore.getState().markHitsRead(items.filter(({ read }) => read).map(hitOf))
  const serverUnreadCount = Math.max(0, serverCount)
  setState({ items, serverUnreadCount, unreadCount: serverUnreadCount + countUnreadLocal(items) })
}

/** Merges two lists. When both have an item with the same id, the first list's wins. */
function merge(first: AppNotification[], second: AppNotification[]): AppNotification[] {
  const others = second.filter(({ id }) => !first.some((item) => item.id === id))
  return [...first, ...others].sort((a, b) => Date.parse(b.createdAt) - Date.parse(a.createdAt))
}

function countUnreadLocal(items: AppNotification[]): number {
  return items.filter((item) => isLocal(item) && !item.read).length
}
