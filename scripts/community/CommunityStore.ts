// The signed-in user's community data: what they have published, their favourites, and the script or author that is
// open. No action throws or shows a toast; its answer says how it went. Of overlapping loads only the latest counts,
// and a change of account empties the store and drops the replies that are still on their way.
import { create } from 'zustand'
import { HttpError } from '#packages/core/http/HttpError.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { COMMUNITY_LIMITS } from '#packages/core/wire/community.ts'
import type * as Wire from '#packages/core/wire/community.ts'
import { postOnce } from '#services/http/postOnce.ts'
import { catalogIdFromLegacyId } from '#scripts/library/catalog/catalogIds.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { catalogIndicatorId } from '#state/workspace/charts/indicatorLists.ts'
import { onAccountChange, watchAccount } from './communityAccount.ts'
import { legacyIdOf } from './communityInstallService.ts'
import { communityRequest, fetchScriptDetail, fetchScriptPage } from './communityRequest.ts'
import { markTrendingFavorite, outdateTrending } from './trendingCache.ts'

const PAGE_SIZE = 20
const POST = { method: 'POST' } as const

/**
 * `EMPTY` and `clearDetail` share these values, so a field added here is reset by both. The casts
 * are needed because `Fields` is derived from the values, and a bare null or [] would give too
 * narrow a type.
 */
const NO_DETAIL = {
  scriptDetail: null as Wire.CommunityScriptDetail | null,
  scriptDetailLoading: false,
  userStatus: null as Wire.CommunityUserStatus | null,
  versions: [] as Wire.CommunityScriptVersion[],
  currentVersion: 0,
}
const NO_AUTHOR = {
  authorProfile: null as Wire.AuthorProfile | null,
  authorScripts: [] as Wire.CommunityScript[],
  authorLoading: false,
}
const EMPTY = {
  myScripts: [] as Wire.CommunityScript[],
  myScriptsLoading: false,
  myScriptsPagination: null as Wire.Pagination | null,
  myStats: null as Wire.PublishingStats | null,
  myFavorites: [] as Wire.CommunityScript[],
  myFavoritesLoading: false,
  myFavoritesPagination: null as Wire.Pagination | null,
  ...NO_DETAIL,
  ...NO_AUTHOR,
}

type Fields = typeof EMPTY
/** A load that was overtaken counts as "loaded": the newer one speaks for it. */
export type LoadOutcome = 'loaded' | 'not-found' | 'failed'

/**
 * What sets the loads apart: the field that is true while one runs, the text for the log, and what
 * is written after a failure. Without `afterFailure` the older data stays. Only the user status is
 * dropped, so that the status of one script is not shown for another.
 */
const LOADS = {
  myScripts: { flag: 'myScriptsLoading', logText: '加载我的脚本失败:' },
  myStats: { logText: '加载发布统计失败:' },
  myFavorites: { flag: 'myFavoritesLoading', logText: '加载我的收藏失败:' },
  detail: { flag: 'scriptDetailLoading', logText: '加载脚本详情失败:' },
  userStatus: { logText: 'loadUserStatus failed', afterFailure: { userStatus: null } },
  versions: { logText: '加载版本历史失败:' },
  author: { flag: 'authorLoading', logText: '加载作者主页失败:' },
} satisfies Record<string, LoadRow>

interface LoadRow {
  flag?: keyof Fields
  logText: string
  afterFailure?: Partial<Fields>
}

const log = createLogger('CommunityStore')
/**
 * Holds the ticket of the newest load of each part. A load whose ticket is no longer here may not
 * write to the store.
 */
const latestLoads = new Map<keyof typeof LOADS, object>()

export const useCommunityStore = create(() => ({
  ...EMPTY,
  loadMyScripts,
  loadMyStats,
  editMyScript,
  updateMyScriptCode,
  unpublishMyScript,
  deleteMyScript,
  loadMyFavorites,
  loadAllMyFavorites,
  loadScriptDetail,
  loadUserStatus,
  toggleFavorite,
  reportScript,
  forkScript,
  postComment,
  likeComment,
  deleteComment,
  loadVersions,
  clearDetail,
  loadAuthorProfile,
  toggleFollowAuthor,
  clearAuthor,
}))

onAccountChange(empty)
onStartFresh(empty)

function loadMyScripts(page = 1, status?: Wire.PublishedStatus): Promise<LoadOutcome> {
  return load('myScripts', async () => {
    const { data, pagination } = await fetchScriptPage(['my', 'scripts'], { page, pageSize: PAGE_SIZE, status })
    return { myScripts: data, myScriptsPagination: pagination }
  })
}

function loadMyStats(): Promise<LoadOutcome> {
  return load('myStats', async () => ({
    myStats: await communityRequest<Wire.PublishingStats>(['my', 'scripts', 'stats']),
  }))
}

function loadMyFavorites(page = 1): Promise<LoadOutcome> {
  return load('myFavorites', async () => {
    const { data, pagination } = await fetchScriptPage(['my', 'favorites'], { page, pageSize: PAGE_SIZE })
    return { myFavorites: data, myFavoritesPagination: pagination }
  })
}

/** For a list without pages. */
function loadAllMyFavorites(): Promise<LoadOutcome> {
  // It has the same part as `loadMyFavorites`, because both fill the same fields: whichever began
  // last wins.
  return load('myFavorites', async () => {
    const pageOf = (page: number) => fetchScriptPage(['my', 'favorites'], { page, pageSize: COMMUNITY_LIMITS.pageSize })
    const { data, pagination } = await pageOf(1)
    const myFavorites = [...data]
    // The first reply sets the bound, and the pages follow one after another to keep their order.
    // With a total of 3, pages 2 and 3 are still read; with 0 or 1, none is. If one page fails,
    // the whole load fails and the former list stays.
    for (let page = 2; page <= pagination.totalPages; page++) myFavorites.push(...(await pageOf(page)).data)
    // All rows are in the list now, so it is described as a single page.
    return { myFavorites, myFavoritesPagination: { ...pagination, totalPages: 1 } }
  })
}

function loadScriptDetail(id: string): Promise<LoadOutcome> {
  return load('detail', async () => ({ scriptDetail: await fetchScriptDetail(id) }))
}

function loadUserStatus(id: string): Promise<LoadOutcome> {
  return load('userStatus', async () => ({
    userStatus: await communityRequest<Wire.CommunityUserStatus>(['scripts', id, 'user-status']),
  }))
}

function loadVersions(id: string): Promise<LoadOutcome> {
  // The reply is written to the store as it stands, so its field names must match those of the
  // store.
  return load('versions', () => communityRequest<Wire.CommunityVersions>(['scripts', id, 'versions']))
}

function loadAuthorProfile(authorId: string): Promise<LoadOutcome> {
  return load('author', async () => {
    const { author, scripts } = await communityRequest<Wire.AuthorPage>(['authors', authorId])
    return { authorProfile: author, authorScripts: scripts }
  })
}

function clearDetail(): void {
  // Without their tickets, loads that are still running cannot fill the detail again after it was
  // closed. They will not lower their flag either, which is why `NO_DETAIL` has to reset it.
  for (const part of ['detail', 'userStatus', 'versions'] as const) latestLoads.delete(part)
  set(NO_DETAIL)
}

function clearAuthor(): void {
  latestLoads.delete('author')
  set(NO_AUTHOR)
}

/** Access that the author has not changed here is not sent, or an old form would reopen what another device closed. */
async function editMyScript(id: string, fields: Wire.PublishedFields): Promise<boolean> {
  const known = get().myScripts.find((script) => script.id === id)
  const body: Partial<Wire.PublishedFields> = { ...fields }
  // If the list and the form both say that the source is visible, the field is left out; if they
  // differ, the form's value is sent. For a script that is not in the loaded list there is nothing
  // to compare, so the values in the form are sent.
  for (const name of ['visibility', 'sourceVisible'] as const) if (known?.[name] === fields[name]) delete body[name]
  const sent = await send('编辑脚本失败:', communityRequest(['my', 'scripts', id], { method: 'PUT', body }))
  if (sent) changeMyScript(id, (script) => [{ ...script, ...fields }])
  return !!sent
}

async function updateMyScriptCode(id: string, code: string, changelog: string): Promise<boolean> {
  const path = ['my', 'scripts', id, 'code']
  const request = postOnce(path.join('/'), { code, changelog }, (body) =>
    communityRequest(path, { method: 'PUT', body }),
  )
  const sent = await send('更新脚本代码失败:', request)
  // The list is not loaded again. The version is text, so "4" is turned into a number and counted
  // up to "5".
  if (sent) changeMyScript(id, (script) => [{ ...script, version: String(Number(script.version) + 1) }])
  return !!sent
}

async function unpublishMyScript(id: string): Promise<boolean> {
  const sent = await send('下架脚本失败:', communityRequest(['my', 'scripts', id, 'unpublish'], { method: 'PUT' }))
  if (sent) changeMyScript(id, () => [])
  return !!sent
}

/** When the service breaks down over the deletion, the script is at least taken from view: that is "unpublished". */
async function deleteMyScript(id: string): Promise<boolean | 'unpublished'> {
  // Begun before the first await, so that a change of account during the deletion is noticed.
  const isSameAccount = watchAccount()
  try {
    await communityRequest(['my', 'scripts', id], { method: 'DELETE' })
    changeMyScript(id, () => [])
    return true
  } catch (error) {
    // Only a status of 500 or more leads on to the fallback. A 404, or an error that is no
    // `HttpError`, answers false at once. After a change of account the fallback would be sent
    // under the wrong account, so it is skipped.
    if (!(error instanceof HttpError) || error.status < 500 || !isSameAccount()) {
      log.warn('删除发布失败', error)
      return false
    }
    log.warn('删除发布失败，回退为下架', { id, status: error.status, code: error.code, message: error.message })
    // On success this also takes the script out of the list, as a completed deletion would have
    // done.
    if (await unpublishMyScript(id)) return 'unpublished'
    log.error('删除发布回退下架失败', { id })
    return false
  }
}

/**
 * Resolves to the new state, or to null when the request failed. Names the state, so that it can be repeated. An installed
 * script also has its star once the gallery has it no more.
 */
async function toggleFavorite(id: string, favorited: boolean, { isInstalled = false } = {}): Promise<boolean | null> {
  const options = { ...POST, body: { favorited }, rawEnvelope: true }
  // A 404 for an installed script is turned into a reply with the wanted state, so the steps below
  // still bring the star up to date. This must happen before `send`, which would make a failure of
  // it.
  const request = communityRequest<{ favorited: boolean }>(['scripts', id, 'favorite'], options).catch((error) => {
    if (isInstalled && error instanceof HttpError && error.status === 404) return { favorited }
    throw error
  })
  const sent = await send('切换收藏失败:', request)
  if (!sent) return null
  const isFavorited = sent.reply.favorited
  // Read after the await, since another script may have been opened in the meantime.
  const { scriptDetail, userStatus } = get()
  if (scriptDetail?.id === id) {
    // Counts only a real change. With 5 favourites and no star yet, starring gives 5 + 1 - 0 = 6;
    // the same answer once more gives 6 + 1 - 1 = 6.
    const favoriteCount = scriptDetail.favoriteCount + Number(isFavorited) - Number(scriptDetail.isFavorited)
    set({
      scriptDetail: { ...scriptDetail, isFavorited, favoriteCount },
      userStatus: userStatus && { ...userStatus, isFavorited },
    })
  }
  // A removed star takes its row away at once. A new one appears in this list with the next load,
  // because the reply holds no script to add.
  if (!isFavorited) set({ myFavorites: get().myFavorites.filter((script) => script.id !== id) })
  markTrendingFavorite(id, isFavorited)
  syncFavoriteIndicator(id, isFavorited)
  return isFavorited
}

async function reportScript(id: string, reason: Wire.ReportReason, description?: string): Promise<boolean> {
  const request = communityRequest(['scripts', id, 'report'], { ...POST, body: { reason, description } })
  const sent = await send('举报脚本失败:', request)
  const { scriptDetail, userStatus } = get()
  // The status belongs to the open script, so a report that arrives after the user has moved on
  // must not mark the next one. Before the status has loaded there is nothing to mark.
  if (sent && userStatus && scriptDetail?.id === id) set({ userStatus: { ...userStatus, hasReported: true } })
  return !!sent
}

async function forkScript(id: string): Promise<Wire.CommunityFork | null> {
  const sent = await send('Fork 脚本失败:', communityRequest<Wire.CommunityFork>(['scripts', id, 'fork'], POST))
  if (!sent) return null
  const { scriptDetail } = get()
  // The count comes from the service and is not worked out here, so forks by others are included.
  if (scriptDetail?.id === id) set({ scriptDetail: { ...scriptDetail, forkCount: sent.reply.forkCount } })
  return sent.reply
}

/** Resolves to "deleted" when the comment that this one replies to is gone. */
async function postComment(id: string, content: string, parentId?: string): Promise<boolean | 'deleted'> {
  const path = ['scripts', id, 'comments']
  const request = postOnce(path.join('/'), { content, parentId }, (body) => communityRequest(path, { ...POST, body }))
  // Caught ahead of `send`, so that "deleted" passes through it as a reply and not as a logged
  // failure.
  const answer = request.catch((error: unknown) => {
    // The service could refuse no other field, since the page checks the text itself.
    if (parentId && error instanceof HttpError && error.code === 'INVALID_REQUEST') return 'deleted' as const
    throw error
  })
  const sent = await send('发表评论失败:', answer)
  // This also runs after "deleted", because the open detail is then out of date as well.
  if (sent) reloadOpenDetail(id)
  return sent?.reply === 'deleted' ? 'deleted' : !!sent
}

/** The user may have gone on to another script meanwhile, which this must not replace. */
export function reloadOpenDetail(id: string): void {
  if (get().scriptDetail?.id === id) void loadScriptDetail(id)
}

/**
 * Neither this nor `deleteComment` changes the store; a caller that wants fresh comments can use
 * `reloadOpenDetail`.
 */
async function likeComment(commentId: string): Promise<boolean> {
  return !!(await send('likeComment failed', communityRequest(['comments', commentId, 'like'], POST)))
}

async function deleteComment(commentId: string): Promise<boolean> {
  return !!(await send('deleteComment failed', communityRequest(['comments', commentId], { method: 'DELETE' })))
}

/** Like `toggleFavorite`. */
async function toggleFollowAuthor(authorId: string, following: boolean): Promise<boolean | null> {
  const options = { ...POST, body: { following }, rawEnvelope: true }
  const request = communityRequest<{ following: boolean }>(['authors', authorId, 'follow'], options)
  const sent = await send('切换关注作者失败:', request)
  if (!sent) return null
  const isFollowing = sent.reply.following
  const { authorProfile } = get()
  if (authorProfile?.id === authorId) {
    // The same sum as for favourites: an answer that repeats the known state leaves the number
    // alone.
    const followers = authorProfile.followers + Number(isFollowing) - Number(authorProfile.isFollowing)
    set({ authorProfile: { ...authorProfile, isFollowing, followers } })
  }
  return isFollowing
}

function get(): Fields {
  return useCommunityStore.getState()
}

function set(patch: Partial<Fields>): void {
  useCommunityStore.setState(patch)
}

/**
 * Clearing the tickets makes every running load fail its check in `load`, so no reply for the
 * former account is written after this.
 */
function empty(): void {
  latestLoads.clear()
  set(EMPTY)
}

/**
 * All loads run through here. A rejected read becomes an outcome, so callers need no catch. The
 * data and the lowered flag are written in one step, which keeps the page from seeing new data
 * that still counts as loading.
 */
async function load(part: keyof typeof LOADS, read: () => Promise<Partial<Fields>>): Promise<LoadOutcome> {
  const { flag, logText, afterFailure }: LoadRow = LOADS[part]
  // An empty object equals only itself, so two loads of the same part can be told apart.
  const ticket = {}
  latestLoads.set(part, ticket)
  if (flag) set({ [flag]: true })
  let outcome: LoadOutcome = 'loaded'
  const patch = await read().catch((error: unknown) => {
    log.warn(logText, messageOf(error))
    outcome = error instanceof HttpError && error.status === 404 ? 'not-found' : 'failed'
    return afterFailure
  })
  // An overtaken load leaves the flag alone too. If A starts, then B, and A answers first, the
  // flag must stay true until B has ended.
  if (latestLoads.get(part) !== ticket) return 'loaded'
  // After a failure the patch is usually undefined and spreads to nothing: the old data stays and
  // only the flag falls.
  set({ ...patch, ...(flag && { [flag]: false }) })
  return outcome
}

/** Resolves to nothing when the request failed, or when its account has left meanwhile. */
async function send<Reply>(logText: string, request: Promise<Reply>): Promise<{ reply: Reply } | undefined> {
  const isSameAccount = watchAccount()
  try {
    const reply = await request
    // Wrapped in an object, so that an empty or falsy reply is not taken for a failure.
    return isSameAccount() ? { reply } : undefined
  } catch (error) {
    log.warn(logText, messageOf(error))
    return undefined
  }
}

/**
 * `replace` gives the rows that take the script's place: none removes it, one updates it. The
 * trending lists are outdated even if the script is not among the loaded rows, since they may show
 * it.
 */
function changeMyScript(id: string, replace: (script: Wire.CommunityScript) => Wire.CommunityScript[]): void {
  set({ myScripts: get().myScripts.flatMap((script) => (script.id === id ? replace(script) : script)) })
  outdateTrending()
}

function syncFavoriteIndicator(id: string, isFavorited: boolean): void {
  const favoriteId = catalogIndicatorId(catalogIdFromLegacyId(legacyIdOf(id)))
  const { favoriteIndicators, toggleFavoriteIndicator } = useAppStore.getState()
  // The action only toggles, so it is called just when the two differ. Otherwise a repeated answer
  // would undo the star.
  if (favoriteIndicators.includes(favoriteId) !== isFavorited) toggleFavoriteIndicator(favoriteId)
}
