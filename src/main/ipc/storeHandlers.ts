/*
 * Answers the pages' requests to read, list, write and delete settings, and to handle the sign-in
 * session. A named key must be on the allowed list before it reaches a store; whether it is plain,
 * sensitive or a view of the session then decides which store serves it. The secure store is asked
 * for anew at each request that needs it, so one that appears later is used without registering
 * again. Changes answer true or an error record, whereas a failed read of a key answers undefined.
 */
import { IPC_CHANNELS, type IpcChannel } from '#packages/core/desktop/channels.ts'
import { normalizeOperationsAuthSession, type OperationsAuthSession } from '#packages/core/desktop/HostBridge.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { isAllowedKey } from '#packages/core/storage/storeKeys.ts'
import { createMainLogger } from '#src/main/logger.ts'
import type { OperationsAuth } from '#src/main/operationsAuth.ts'
import {
  purgeOperationsAuthSessionRaw,
  purgeSensitiveRawKey,
  type SecureStoreWrapper,
} from '#src/main/settings/SecureStoreWrapper.ts'
import {
  isSensitiveStoreKey,
  OPERATIONS_AUTH_LEGACY_KEYS,
  redactStoreKeyForLog,
  withoutSealedPrefix,
} from '#src/main/settings/sensitiveKeys.ts'
import type { SettingsStore } from '#src/main/settings/SettingsStore.ts'
import { asErrorReply, type IpcGate } from './IpcGate.ts'

/**
 * Compared with the `length` of each token, so 32768 units of text still pass and 32769 do not.
 */
const MAX_TOKEN_LENGTH = 32 * 1024

/** The page recognises some of these by their words. */
const REFUSALS = {
  notText: '存储键类型无效（应为 string）',
  reserved: '禁止写入保留存储键 store',
  tokenAlone: 'Auth credentials must be committed as one session',
  cannotSeal: '安全存储不可用，拒绝写入凭据类存储键',
  noSecureStore: 'Secure storage unavailable',
  invalidSession: 'Invalid auth session credentials',
  sessionMismatch: 'Auth session readback mismatch',
  invalidToken: 'Invalid access token',
}

const log = createMainLogger('Store')

interface Surroundings {
  gate: IpcGate
  storage: SettingsStore
  /** Null while it does not exist. Secrets are then neither read nor written. */
  getSecureStore: () => SecureStoreWrapper | null
  operationsAuth: Pick<OperationsAuth, 'setEphemeralOperationsAuthToken'>
}

/** Lets the pages keep their listed keys in the settings file, and the main window the credentials. */
export function registerStoreHandlers({ gate, storage, getSecureStore, operationsAuth }: Surroundings): void {
  /** The action's failure is the page's answer. */
  const handleChange = (channel: IpcChannel, change: (...values: unknown[]) => void) =>
    gate.handle(channel, asErrorReply, (_from, ...values) => {
      // Catches only what is thrown before `change` returns, so a change must do its work
      // synchronously to have its failure reported.
      try {
        change(...values)
        return true
      } catch (error) {
        log.error(`[Store] ${channel} failed:`, messageOf(error))
        return { error: messageOf(error) }
      }
    })

  gate.handle(
    IPC_CHANNELS.STORE_GET,
    () => undefined,
    ({ pageId }, key) => {
      try {
        const isChartWindow = gate.getRegisteredWindowIpcRole(pageId) === 'chart'
        // The secure store may be null here. That matters only for sensitive keys, since `readKey`
        // serves the others from the plain settings.
        return readKey(requireListedKey(key), { isChartWindow, storage, secureStore: getSecureStore() })
      } catch (error) {
        // The page gets undefined alike for an unlisted key, a sensitive read by a chart window
        // and a missing secure store. Only the log holds the reason.
        log.warn(`[Store] ${IPC_CHANNELS.STORE_GET} failed:`, messageOf(error))
        return undefined
      }
    },
  )

  gate.handle(
    IPC_CHANNELS.STORE_KEYS,
    () => [],
    ({ pageId }) => {
      // A chart window is not even told the names of sensitive keys, which matches the refusal in
      // `readKey`.
      const isReadable = (key: string) =>
        isAllowedKey(key) && !(isSensitiveStoreKey(key) && gate.getRegisteredWindowIpcRole(pageId) === 'chart')
      // The prefix comes off before the filter, because the lists are checked against plain names.
      // Two records that come down to one name are listed once.
      return [...new Set(storage.keys().map(withoutSealedPrefix).filter(isReadable))]
    },
  )

  handleChange(IPC_CHANNELS.STORE_SET, (key, value) => {
    // Fits `store` itself and names such as `a:store`, but not `mystore`. It stands before the
    // list check so that these keys get their own message.
    if (typeof key === 'string' && /(^|:)store$/.test(key)) throw new Error(REFUSALS.reserved)
    const listedKey = requireListedKey(key)
    // One token written alone could end up beside the other token of an earlier session, so both
    // have to come through the session commit.
    if (isSessionView(listedKey)) throw new Error(REFUSALS.tokenAlone)
    const secureStore = getSecureStore()
    // Without a secure store a plain key still goes to the settings, but a sensitive one is
    // refused rather than written there.
    if (!secureStore && isSensitiveStoreKey(listedKey)) throw new Error(REFUSALS.cannotSeal)
    ;(secureStore ?? storage).set(listedKey, value)
  })

  handleChange(IPC_CHANNELS.STORE_DELETE, (key) => {
    const listedKey = requireListedKey(key)
    const secureStore = getSecureStore()
    // Deleting either token's key ends the whole session, since both are views of the same record.
    if (isSessionView(listedKey)) removeSession(storage, secureStore)
    else if (secureStore) secureStore.delete(listedKey)
    else purgeSensitiveRawKey(storage, listedKey)
  })

  handleChange(IPC_CHANNELS.STORE_CLEAR, () => (getSecureStore() ?? storage).clear())

  gate.handle(IPC_CHANNELS.AUTH_SESSION_GET, asErrorReply, () => {
    try {
      return requireSecureStore(getSecureStore()).getOperationsAuthSession()
    } catch (error) {
      log.error(`[Store] ${IPC_CHANNELS.AUTH_SESSION_GET} failed:`, messageOf(error))
      return { error: messageOf(error) }
    }
  })

  handleChange(IPC_CHANNELS.AUTH_SESSION_COMMIT, (session) => {
    // Null means signing out. It is handled before the session is checked, and unlike a commit it
    // also works without a secure store.
    if (session === null) return removeSession(storage, getSecureStore())
    const pair = normalizeOperationsAuthSession(session)
    // The longer of the two tokens decides, so one that is too long refuses the pair and leaves
    // the stored session as it was.
    if (!pair || Math.max(pair.accessToken.length, pair.refreshToken.length) > MAX_TOKEN_LENGTH) {
      throw new Error(REFUSALS.invalidSession)
    }
    commitVerified(pair, requireSecureStore(getSecureStore()))
  })

  handleChange(IPC_CHANNELS.AUTH_ACCESS_TOKEN_SET, (token) => {
    const isToken = typeof token === 'string' && token.trim() !== '' && token.length <= MAX_TOKEN_LENGTH
    // Null is a valid value here and is handed on. Blank text, text that is too long and other
    // types are refused.
    if (token !== null && !isToken) throw new Error(REFUSALS.invalidToken)
    operationsAuth.setEphemeralOperationsAuthToken(token as string | null)
  })
}

interface Reading {
  isChartWindow: boolean
  storage: SettingsStore
  secureStore: SecureStoreWrapper | null
}

function readKey(key: string, { isChartWindow, storage, secureStore }: Reading): unknown {
  // Plain keys are answered before the window's role and the secure store matter, so chart windows
  // can read them too.
  if (!isSensitiveStoreKey(key)) return storage.get(key)
  if (isChartWindow) throw new Error(`chart window may not read ${redactStoreKeyForLog(key)} (sensitive)`)
  const store = requireSecureStore(secureStore)
  if (!isSessionView(key)) return store.get(key)
  const session = store.getOperationsAuthSession()
  // Compares the same redacted form of the key as `isSessionView`, so both agree on which token is
  // meant. Without a session the answer is undefined.
  return redactStoreKeyForLog(key) === 'operations_refresh_token' ? session?.refreshToken : session?.accessToken
}

/** The tokens' own keys show parts of the one session. They hold no records of their own. */
function isSessionView(key: string): boolean {
  return OPERATIONS_AUTH_LEGACY_KEYS.some((name) => name === redactStoreKeyForLog(key))
}

/** Puts the earlier session back when the new one cannot be read again. */
function commitVerified(pair: OperationsAuthSession, secureStore: SecureStoreWrapper): void {
  // Read before the commit, which replaces the very record that a rollback needs.
  const before = secureStore.getOperationsAuthSession()
  secureStore.commitOperationsAuthSession(pair)
  const stored = secureStore.getOperationsAuthSession()
  // Both tokens must match what was read back. A session that is missing altogether fails as well,
  // because undefined equals neither token.
  if (stored?.accessToken === pair.accessToken && stored.refreshToken === pair.refreshToken) return
  // The change still fails after the earlier session is back, so the page learns that its new one
  // was not kept.
  secureStore.commitOperationsAuthSession(before)
  throw new Error(REFUSALS.sessionMismatch)
}

function removeSession(storage: SettingsStore, secureStore: SecureStoreWrapper | null): void {
  if (secureStore) secureStore.commitOperationsAuthSession(null)
  else purgeOperationsAuthSessionRaw(storage)
}

function requireSecureStore(secureStore: SecureStoreWrapper | null): SecureStoreWrapper {
  if (!secureStore) throw new Error(REFUSALS.noSecureStore)
  return secureStore
}

/** A page that stores a new key needs it on the lists of `storeKeys.ts`. */
function requireListedKey(key: unknown): string {
  if (typeof key !== 'string') throw new Error(REFUSALS.notText)
  // The key is redacted because this message goes to the log and, for changes, also to the page.
  if (!isAllowedKey(key)) throw new Error(`未授权的存储键: ${redactStoreKeyForLog(key)}`)
  return key
}
