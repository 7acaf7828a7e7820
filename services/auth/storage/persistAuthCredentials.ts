// Keeps the token pair of a bearer session where the next start finds it: in the desktop host's encrypted store, or in
// the phone's secure storage. A browser keeps nothing here, because its session lives in a cookie.
//
// Writes run one after another and report their outcome as a record. They leave the tokens in memory alone: those
// change together with the user, in `adoptCredentials`.
import { getDesktopBridge } from '#app/platform/bridge/desktopBridge.ts'
import {
  isIpcErrorReply,
  normalizeOperationsAuthSession,
  type OperationsAuthSession,
} from '#packages/core/desktop/HostBridge.ts'
import { delay } from '#packages/core/lifetime/abort.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import type { CredentialStoreOperation } from '#services/auth/authEvents.ts'
import {
  AUTH_OPERATION_STALE,
  currentAccessToken,
  currentRefreshToken,
  isAuthOperationCurrent,
  setRefreshToken,
  usesCookieSessions,
  type AuthOperation,
} from '#services/auth/credentials.ts'
import { DEVICE_ONLY, isDesktopHost, isNativeShell, openShellSecureStorage } from '#services/config/shell.ts'
import { eventBus } from '#services/events/pageEvents.ts'

const PHONE_SESSION_KEY = 'kestrune_auth_session'
const COMMIT_RETRY_MS = 400
const BACKGROUND_RETRY_DELAYS_MS = [2000, 5000, 15_000, 60_000]

export interface AuthPersistResult {
  ok: boolean
  stage: 'success' | 'skipped' | 'write' | 'ipc' | 'readback'
  errorCode?: string
}

interface RetryCallbacks {
  onRecovered?: () => void
  onGiveUp?: (last: AuthPersistResult) => void
}

const SUCCESS: AuthPersistResult = { ok: true, stage: 'success' }
const SKIPPED: AuthPersistResult = { ok: true, stage: 'skipped' }
const STALE = failed('write', AUTH_OPERATION_STALE)
const INCOMPLETE = failed('write', 'INCOMPLETE_AUTH_SESSION')

const log = createLogger('AuthCredentials')

let lastWrite: Promise<unknown> = Promise.resolve()
let latestRetry = 0

/** Stores the pair, or deletes it when both tokens are null. It never rejects. */
export async function persistAuthCredentials(
  accessToken: string | null,
  refreshToken: string | null,
  operation?: AuthOperation,
): Promise<AuthPersistResult> {
  if (usesCookieSessions()) return SKIPPED
  const pair = normalizeOperationsAuthSession({ accessToken, refreshToken })
  if (!pair && (accessToken !== null || refreshToken !== null)) return INCOMPLETE

  const isStale = () => operation !== undefined && !isAuthOperationCurrent(operation)
  const write = isNativeShell() ? writeOnPhone : writeOnDesktop
  const result = lastWrite.then(() => (isStale() ? STALE : write(pair, isStale)))
  lastWrite = result
  return result
}

/** Stores a new refresh token beside the current access token. Null deletes both. */
export async function storeRefreshToken(refreshToken: string | null): Promise<AuthPersistResult> {
  if (usesCookieSessions() || refreshToken === null) return persistAuthCredentials(null, null)
  const accessToken = currentAccessToken() ?? (await readStoredAuthSession())?.accessToken
  if (!accessToken) return failed(isNativeShell() ? 'write' : 'readback', 'ACCESS_TOKEN_REQUIRED')
  const result = await persistAuthCredentials(accessToken, refreshToken)
  if (result.ok && currentAccessToken() === accessToken) setRefreshToken(refreshToken)
  return result
}

/** Keeps trying to store the pair of a desktop session that so far lives in memory only. */
export function retryPersistAuthCredentialsInBackground(
  accessToken: string | null,
  refreshToken: string | null,
  operation: AuthOperation,
  { onRecovered, onGiveUp }: RetryCallbacks = {},
): void {
  if (!isDesktopHost()) return
  const retry = ++latestRetry
  const giveUp = (last: AuthPersistResult) => {
    reportAuthPersistFailure('storeSet', last.errorCode ?? 'PERSIST_RETRY_EXHAUSTED')
    onGiveUp?.(last)
  }
  const pair = normalizeOperationsAuthSession({ accessToken, refreshToken })
  if (!pair) return giveUp(INCOMPLETE)

  const keepTrying = async () => {
    // The host makes requests of its own, which need the token even while it cannot be stored.
    await setHostAccessToken(pair.accessToken)
    let last = INCOMPLETE
    for (const delayMs of BACKGROUND_RETRY_DELAYS_MS) {
      await delay(delayMs)
      // After a refresh or a change of session this pair is outdated, and must not overwrite the newer one.
      if (retry !== latestRetry || currentRefreshToken() !== refreshToken) return
      last = await persistAuthCredentials(pair.accessToken, pair.refreshToken, operation)
      if (last.ok) return onRecovered?.()
      if (last.errorCode === AUTH_OPERATION_STALE) return
    }
    log.warn('登录凭据持久化后台重试全部失败，会话仅内存持有', { stage: last.stage, errorCode: last.errorCode })
    giveUp(last)
  }
  void keepTrying()
}

export async function readRefreshToken(): Promise<string | null> {
  return currentRefreshToken() ?? (await readStoredAuthSession())?.refreshToken ?? null
}

export async function readStoredAuthSession(): Promise<OperationsAuthSession | null> {
  return isNativeShell() ? readPair(() => openShellSecureStorage().get(PHONE_SESSION_KEY)) : readDesktopAuthSession()
}

export function readDesktopAuthSession(): Promise<OperationsAuthSession | null> {
  return readPair(() => getDesktopBridge().authSessionGet?.())
}

/** Writes the pair in the desktop host, or deletes it for null. A failed attempt is repeated once. */
export async function commitDesktopAuthSession(pair: OperationsAuthSession | null): Promise<AuthPersistResult> {
  const { authSessionCommit } = getDesktopBridge()
  let result = failed('ipc', 'AUTH_SESSION_BRIDGE_UNAVAILABLE')
  if (authSessionCommit) {
    const attempt = () => judgeCommit(() => authSessionCommit(pair))
    result = await attempt()
    if (!result.ok) result = await delay(COMMIT_RETRY_MS).then(attempt)
  }
  if (!result.ok) reportAuthPersistFailure(pair ? 'storeSet' : 'storeDelete', result.errorCode ?? result.stage)
  return result
}

export function reportAuthPersistFailure(operation: CredentialStoreOperation, reason: string): void {
  eventBus.emit('auth:token-persist-failed', { operation, reason })
}

async function writeOnDesktop(pair: OperationsAuthSession | null, isStale: () => boolean): Promise<AuthPersistResult> {
  if (!pair) {
    const cleared = await setHostAccessToken(null)
    if (!cleared.ok) return cleared
  }
  const committed = await commitDesktopAuthSession(pair)
  if (!committed.ok) return committed
  if (pair) await setHostAccessToken(pair.accessToken)
  if (!isStale()) return committed
  // The committed pair stays until the write of the newer operation, which waits behind this one.
  if (pair && !(await setHostAccessToken(null)).ok) return failed('ipc', 'STALE_AUTH_ACCESS_TOKEN_CLEAR_FAILED')
  return STALE
}

async function writeOnPhone(pair: OperationsAuthSession | null, isStale: () => boolean): Promise<AuthPersistResult> {
  try {
    const storage = openShellSecureStorage()
    await (pair ? storage.set(PHONE_SESSION_KEY, pair, DEVICE_ONLY) : storage.remove(PHONE_SESSION_KEY))
    if (!isStale()) return SUCCESS
    if (pair) await storage.remove(PHONE_SESSION_KEY)
    return STALE
  } catch (failure) {
    reportAuthPersistFailure(pair ? 'storeSet' : 'storeDelete', messageOf(failure))
    return failed('write', 'NATIVE_STORE_ERROR')
  }
}

async function judgeCommit(commit: () => Promise<unknown>): Promise<AuthPersistResult> {
  try {
    const reply = await commit()
    if (reply === true) return SUCCESS
    return failed(
      'write',
      isIpcErrorReply(reply) ? reply.error || 'AUTH_SESSION_ERROR' : 'AUTH_SESSION_COMMIT_REJECTED',
    )
  } catch (failure) {
    return failed('ipc', messageOf(failure) || 'IPC_THROW')
  }
}

async function setHostAccessToken(accessToken: string | null): Promise<AuthPersistResult> {
  try {
    const reply = await getDesktopBridge().authAccessTokenSet?.(accessToken)
    if (reply === true) return SUCCESS
    return failed('ipc', (isIpcErrorReply(reply) && reply.error) || 'AUTH_ACCESS_TOKEN_BRIDGE_UNAVAILABLE')
  } catch (failure) {
    return failed('ipc', messageOf(failure) || 'IPC_THROW')
  }
}

async function readPair(read: () => Promise<unknown> | undefined): Promise<OperationsAuthSession | null> {
  try {
    const stored = await read()
    if (!isIpcErrorReply(stored)) return normalizeOperationsAuthSession(stored)
    reportAuthPersistFailure('storeGet', stored.error)
  } catch (failure) {
    reportAuthPersistFailure('storeGet', messageOf(failure))
  }
  return null
}

function failed(stage: AuthPersistResult['stage'], errorCode: string): AuthPersistResult {
  return { ok: false, stage, errorCode }
}
