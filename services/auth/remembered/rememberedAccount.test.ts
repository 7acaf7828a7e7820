/*
 * Saves, loads and clears a remembered account on a simulated desktop, phone and browser, and
 * compares the reported outcome with what the stores really hold. Each test opens its own page
 * first, and some then replace one bridge method to make the host fail. Two tests also check that
 * the password does not leak into the log or the browser's storage.
 */
import { expect, test } from 'vitest'
import { openTestPage } from '#services/page.testing.ts'
import { loadRememberedAccount, saveRememberedAccount } from './rememberedAccount.ts'

const ADA = { remember: true, account: 'ada', password: 'secret-1' }

test.each(['desktop', 'phone'] as const)(
  'a %s keeps the account in its secure store until it is unticked',
  async (shell) => {
    const page = await openTestPage({ shell })
    // A leftover record in web storage, which a successful save to the secure store has to remove.
    page.storage.setItem('rememberedCredentials', JSON.stringify(ADA))
    expect(await saveRememberedAccount(ADA)).toMatchObject({ persisted: true, passwordPersisted: true })
    expect(await loadRememberedAccount()).toEqual({ ...ADA, source: 'encrypted', migrated: false })
    expect(page.storage.entries.size).toBe(0)

    // Here `persisted` means that every copy was deleted, and `source` keeps its default of
    // "none".
    expect(await saveRememberedAccount({ ...ADA, remember: false })).toMatchObject({ persisted: true, source: 'none' })
    expect(page.vault.size).toBe(0)
  },
)

test.each([
  { reply: { error: '安全存储不可用，拒绝写入凭据类存储键' }, stage: 'encrypt', errorCode: 'ENCRYPT_FAILED' },
  { reply: { error: 'Untrusted IPC sender' }, stage: 'ipc', errorCode: 'IPC_DENIED' },
  { reply: false, stage: 'write', errorCode: 'STORE_SET_REJECTED' },
  { reply: true, stage: 'readback', errorCode: 'READBACK_EMPTY' },
])('a host that answers $reply without storing gives $errorCode', async ({ reply, stage, errorCode }) => {
  const page = await openTestPage({ shell: 'desktop' })
  // Only the write is replaced. After a reply of true the read-back still asks the page's own
  // store, finds nothing and gives READBACK_EMPTY.
  page.bridge.storeSet = async () => reply
  expect(await saveRememberedAccount(ADA)).toMatchObject({
    persisted: false,
    passwordPersisted: false,
    stage,
    errorCode,
  })
  expect(JSON.stringify(page.logged)).not.toContain(ADA.password)
})

test('a password that cannot be deleted is not reported as forgotten', async () => {
  const page = await openTestPage({ shell: 'desktop' })
  await saveRememberedAccount(ADA)
  // The error reply makes each delete resolve to false, so the save ends in CLEAR_FAILED.
  page.bridge.storeDelete = async () => ({ error: 'Insufficient IPC capability' })
  expect(await saveRememberedAccount({ ...ADA, remember: false })).toMatchObject({ persisted: false })
})

test('a browser that cannot seal the password keeps the account alone', async () => {
  // Node has no indexed database to keep the key in.
  const page = await openTestPage()
  // The one case here where `persisted` is true beside an error code: the account was kept and the
  // password was not.
  expect(await saveRememberedAccount(ADA)).toMatchObject({
    persisted: true,
    passwordPersisted: false,
    errorCode: 'SEAL_FAILED',
  })
  expect(await loadRememberedAccount()).toMatchObject({ account: 'ada', password: '', source: 'remembered_account' })
  expect([...page.storage.entries.values()].join()).not.toContain(ADA.password)
})
