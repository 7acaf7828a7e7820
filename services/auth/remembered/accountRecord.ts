import { isRecord } from '#packages/core/records/isRecord.ts'

export interface RememberedAccount {
  remember: boolean
  /** The account as it was typed: an e-mail address, a phone number or a user name. */
  account: string
  /** Empty when none is kept. */
  password: string
}

export interface LoadedAccount extends RememberedAccount {
  /** "encrypted" came with its password, "remembered_account" without. "legacy_plain" withholds it this one time. */
  source: 'encrypted' | 'remembered_account' | 'legacy_plain' | 'none'
  /** The load rewrote a record of an older version. */
  migrated: boolean
}

export interface StoreOutcome {
  /** The record was read back and found equal. */
  persisted: boolean
  stage: 'success' | 'encrypt' | 'write' | 'ipc' | 'readback'
  /** Present on a failure, and when only the account could be kept. */
  errorCode?: string
}

export interface RememberedAccountSaveResult extends StoreOutcome {
  accountPersisted: boolean
  passwordPersisted: boolean
  source: 'encrypted' | 'remembered_account' | 'none'
}

export const STORED: StoreOutcome = { persisted: true, stage: 'success' }

export function notStored(stage: StoreOutcome['stage'], errorCode: string): StoreOutcome {
  return { persisted: false, stage, errorCode }
}

export function toSaveResult(
  outcome: StoreOutcome,
  source: RememberedAccountSaveResult['source'] = 'none',
): RememberedAccountSaveResult {
  return { ...outcome, accountPersisted: outcome.persisted, passwordPersisted: outcome.persisted, source }
}

export function normalizeRememberedAccount(stored: unknown): RememberedAccount {
  const { remember, account, password } = isRecord(stored) ? stored : {}
  return {
    remember: remember === true,
    account: typeof account === 'string' ? account : '',
    password: typeof password === 'string' ? password : '',
  }
}

export function toLoadedAccount(record: RememberedAccount): LoadedAccount {
  if (!record.remember) return { ...record, password: '', source: 'none', migrated: false }
  return { ...record, source: sourceOf(record.password), migrated: false }
}

export function sourceOf(password: string): 'encrypted' | 'remembered_account' {
  return password ? 'encrypted' : 'remembered_account'
}

export function isSameAccount(stored: unknown, written: RememberedAccount): boolean {
  const { remember, account, password } = normalizeRememberedAccount(stored)
  return remember === written.remember && account === written.account && password === written.password
}
