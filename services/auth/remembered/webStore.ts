// The remembered account in a browser. The password is stored only under a seal; when that fails, the account is
// stored alone.
import { deviceStore } from '#app/platform/browserStores.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import {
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
import { sealRememberedPassword, unsealRememberedPassword } from './passwordSeal.ts'

const RECORD_KEY = 'ks_remembered_account'
/** Older versions kept the password here in the clear. */
const LEGACY_KEY = 'rememberedCredentials'

const log = createLogger('RememberedAccount')

export async function saveWebRememberedAccount(record: RememberedAccount): Promise<RememberedAccountSaveResult> {
  if (!deviceStore.isAvailable()) return toSaveResult(notStored('write', 'LOCAL_STORAGE_UNAVAILABLE'))
  // An empty password is not sealed, which leaves both values undefined. Otherwise trySeal gives
  // exactly one of them.
  const { seal, errorCode } = record.password ? await trySeal(record.password) : {}
  // JSON.stringify drops an undefined seal, so after a failed sealing the new record holds no
  // password in any form, and it replaces whatever seal was stored before.
  const text = JSON.stringify({ ...record, password: '', seal })
  if (!deviceStore.set(RECORD_KEY, text)) {
    log.warn('fallback 保存记住账号失败:', 'LOCAL_WRITE_FAILED')
    return toSaveResult(notStored('write', 'LOCAL_WRITE_FAILED'))
  }
  // This comes after the successful write, so a failed one leaves the older copy in place.
  deviceStore.remove(LEGACY_KEY)

  const readBack = deviceStore.get(RECORD_KEY)
  if (readBack !== text) return toSaveResult(notStored('readback', readBack ? 'READBACK_MISMATCH' : 'READBACK_EMPTY'))
  if (!errorCode) return toSaveResult(STORED, sourceOf(record.password))
  // The account is stored but its password is not, so the result keeps the success of the write
  // and adds the code of the failed sealing.
  return { ...toSaveResult(STORED, 'remembered_account'), stage: 'encrypt', errorCode, passwordPersisted: false }
}

export async function loadWebRememberedAccount(): Promise<LoadedAccount> {
  // The legacy entry counts only while the current key is absent. Once a current record exists, it
  // wins.
  const isLegacy = deviceStore.get(RECORD_KEY) === null && deviceStore.get(LEGACY_KEY) !== null
  const stored = deviceStore.getRecord(isLegacy ? LEGACY_KEY : RECORD_KEY)
  const record = normalizeRememberedAccount(stored)
  // A current record normally has an empty password, so a filled one here was stored in the clear.
  // A legacy record moves to the current key even without a password.
  if (isLegacy || record.password) return migrate(record, isLegacy)

  const seal = record.remember && stored?.['seal']
  // A missing seal, one that is not a string and one that cannot be opened all end as an empty
  // password, so the account name still loads.
  const password = typeof seal === 'string' ? await unsealRememberedPassword(seal).catch(() => '') : ''
  return toLoadedAccount({ ...record, password })
}

/** Returns whether no copy is left. */
export function clearWebRememberedAccount(): boolean {
  deviceStore.remove(RECORD_KEY)
  deviceStore.remove(LEGACY_KEY)
  // Success is judged by reading both keys again, not by the removals themselves.
  return deviceStore.get(RECORD_KEY) === null && deviceStore.get(LEGACY_KEY) === null
}

/** Seals a password that was stored in the clear, and withholds it from this one load. */
async function migrate(record: RememberedAccount, isLegacy: boolean): Promise<LoadedAccount> {
  // Saving overwrites or removes the clear text. A record that is not to be remembered is deleted
  // instead of sealed.
  if (record.remember) await saveWebRememberedAccount(record)
  else clearWebRememberedAccount()
  const loaded = toLoadedAccount({ ...record, password: '' })
  if (!isLegacy) return { ...loaded, migrated: true }
  return record.remember ? { ...loaded, source: 'legacy_plain', migrated: true } : loaded
}

async function trySeal(password: string): Promise<{ seal?: string; errorCode?: string }> {
  try {
    const seal = await sealRememberedPassword(password)
    // The seal is opened again before it is used, so one that would not give back the same
    // password is never stored.
    return (await unsealRememberedPassword(seal)) === password ? { seal } : { errorCode: 'SEAL_ROUNDTRIP' }
  } catch (failure) {
    log.warn('网页记住密码加密失败', 'SEAL_FAILED', messageOf(failure))
    return { errorCode: 'SEAL_FAILED' }
  }
}
