// "Remember this account" of the sign-in form. The record goes to the safest store that the platform has, and counts as
// kept only once it has been read back. Nothing here rejects: the result says exactly what was kept.
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { DEVICE_ONLY, isDesktopHost, isNativeShell, openShellSecureStorage } from '#services/config/shell.ts'
import {
  isSameAccount,
  normalizeRememberedAccount,
  notStored,
  sourceOf,
  STORED,
  toLoadedAccount,
  toSaveResult,
  type LoadedAccount,
  type RememberedAccount,
  type RememberedAccountSaveResult,
} from './accountRecord.ts'
import { deleteDesktopStoreValue, readDesktopStoreValue, writeDesktopStoreVerified } from './desktopStore.ts'
import { clearWebRememberedAccount, loadWebRememberedAccount, saveWebRememberedAccount } from './webStore.ts'

/** The desktop host encrypts exactly these two keys. The phone uses the first. */
const STORE_KEY = 'remembered_account_v1'
const OLDER_DESKTOP_KEY = 'rememberedCredentials'

const log = createLogger('RememberedAccount')

export async function loadRememberedAccount(): Promise<LoadedAccount> {
  if (!isNativeShell() && !isDesktopHost()) return loadWebRememberedAccount()
  const stored = isNativeShell()
    ? await onPhone((storage) => storage.get(STORE_KEY))
    : ((await readDesktopStoreValue(STORE_KEY)) ?? (await readDesktopStoreValue(OLDER_DESKTOP_KEY)))
  return toLoadedAccount(normalizeRememberedAccount(stored))
}

/** With `remember` off, or without an account, it clears every copy. */
export async function saveRememberedAccount(given: RememberedAccount): Promise<RememberedAccountSaveResult> {
  const record = normalizeRememberedAccount(given)
  if (!record.remember || !record.account) {
    return toSaveResult((await clearRememberedAccount()) ? STORED : notStored('write', 'CLEAR_FAILED'))
  }
  if (isNativeShell()) return saveNativeRememberedAccount(record)
  if (!isDesktopHost()) return saveWebRememberedAccount(record)

  const outcome = await writeDesktopStoreVerified(STORE_KEY, record, (stored) => isSameAccount(stored, record))
  await deleteDesktopStoreValue(OLDER_DESKTOP_KEY)
  if (outcome.persisted) clearWebRememberedAccount()
  return toSaveResult(outcome, 'remembered_account')
}

/** Resolves to false when a copy could not be deleted, and a password may therefore still be stored. */
export async function clearRememberedAccount(): Promise<boolean> {
  const deleted = [clearWebRememberedAccount()]
  if (isNativeShell()) {
    deleted.push((await onPhone((storage) => storage.remove(STORE_KEY).then(() => true))) === true)
  } else if (isDesktopHost()) {
    deleted.push(await deleteDesktopStoreValue(STORE_KEY), await deleteDesktopStoreValue(OLDER_DESKTOP_KEY))
  }
  return deleted.every(Boolean)
}

async function saveNativeRememberedAccount(record: RememberedAccount): Promise<RememberedAccountSaveResult> {
  const outcome = await onPhone(async (storage) => {
    await storage.set(STORE_KEY, record, DEVICE_ONLY)
    return isSameAccount(await storage.get(STORE_KEY), record) ? STORED : notStored('readback', 'READBACK_MISMATCH')
  })
  if (!outcome?.persisted) return toSaveResult(outcome ?? notStored('write', 'NATIVE_STORE_ERROR'))
  clearWebRememberedAccount()
  return toSaveResult(outcome, sourceOf(record.password))
}

/** Resolves to nothing when the phone's secure storage fails. */
async function onPhone<Result>(
  use: (storage: ReturnType<typeof openShellSecureStorage>) => Promise<Result>,
): Promise<Result | undefined> {
  try {
    return await use(openShellSecureStorage())
  } catch (failure) {
    log.warn('The secure storage failed:', messageOf(failure))
    return undefined
  }
}
