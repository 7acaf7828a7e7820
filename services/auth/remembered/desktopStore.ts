// The desktop host's store, for values that are secret. The warnings name the key and never the value.
import { getDesktopBridge } from '#app/platform/bridge/desktopBridge.ts'
import { isIpcErrorReply } from '#packages/core/desktop/HostBridge.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { notStored, STORED, type StoreOutcome } from './accountRecord.ts'

const log = createLogger('RememberedAccount')

/**
 * Resolves to undefined when the bridge has no `storeGet`, the host replies with an error, or the
 * call throws. The caller's `??` then goes on to the older key, just as it does for a missing
 * record.
 */
export async function readDesktopStoreValue(key: string): Promise<unknown> {
  try {
    const reply = await getDesktopBridge().storeGet?.(key)
    if (!isIpcErrorReply(reply)) return reply
    log.warn('读取存储失败', key, 'STORE_GET_ERROR')
  } catch (failure) {
    log.warn('读取存储异常', key, 'STORE_GET_THROW', messageOf(failure))
  }
  return undefined
}

/**
 * Only a reply of exactly true counts as deleted. A bridge without `storeDelete` yields undefined
 * and so false, which makes `clearRememberedAccount` report that a copy may remain.
 */
export async function deleteDesktopStoreValue(key: string): Promise<boolean> {
  try {
    const reply = await getDesktopBridge().storeDelete?.(key)
    if (isIpcErrorReply(reply)) log.warn('清理存储失败', key, 'STORE_DELETE_ERROR')
    return reply === true
  } catch (failure) {
    log.warn('清理存储异常', key, 'STORE_DELETE_THROW', messageOf(failure))
    return false
  }
}

export async function writeDesktopStoreVerified(
  key: string,
  value: unknown,
  isIntact: (stored: unknown) => boolean,
): Promise<StoreOutcome> {
  // A failed write skips the read-back, so its own stage and code reach the caller.
  const written = await write(key, value)
  return written.persisted ? readBack(key, isIntact) : written
}

/** The words are those of the host's own refusals. */
export function classifyStoreSetError(error: string): StoreOutcome {
  // Encryption is tested first, so a message that matches both patterns counts as "encrypt".
  // "Insufficient IPC capability" matches only the second and gives IPC_DENIED; "disk full"
  // matches neither and gives STORE_SET_FAILED.
  if (/encrypt|解密|加密|安全存储不可用/i.test(error)) return notStored('encrypt', 'ENCRYPT_FAILED')
  return /untrusted|capability|ipc/i.test(error)
    ? notStored('ipc', 'IPC_DENIED')
    : notStored('write', 'STORE_SET_FAILED')
}

async function write(key: string, value: unknown): Promise<StoreOutcome> {
  const { storeSet } = getDesktopBridge()
  if (!storeSet) return notStored('ipc', 'BRIDGE_UNAVAILABLE')
  try {
    const reply = await storeSet(key, value)
    // STORED is provisional here: `readBack` still has to confirm it.
    if (!isIpcErrorReply(reply)) return reply === true ? STORED : notStored('write', 'STORE_SET_REJECTED')
    log.warn('写入存储失败', key, reply.error)
    return classifyStoreSetError(reply.error)
  } catch (failure) {
    log.warn('写入存储异常', key, 'IPC_THROW', messageOf(failure))
    return notStored('ipc', 'IPC_THROW')
  }
}

async function readBack(key: string, isIntact: (stored: unknown) => boolean): Promise<StoreOutcome> {
  const { storeGet } = getDesktopBridge()
  if (!storeGet) return notStored('readback', 'READBACK_UNAVAILABLE')
  try {
    const stored = await storeGet(key)
    if (isIpcErrorReply(stored)) return notStored('readback', 'READBACK_ERROR')
    // Checked before `isIntact`, because `isSameAccount` turns null into a blank record and the
    // result would be READBACK_MISMATCH instead of READBACK_EMPTY.
    if (stored === null || stored === undefined) return notStored('readback', 'READBACK_EMPTY')
    return isIntact(stored) ? STORED : notStored('readback', 'READBACK_MISMATCH')
  } catch (failure) {
    log.warn('读回存储异常', key, 'READBACK_THROW', messageOf(failure))
    return notStored('readback', 'READBACK_THROW')
  }
}
