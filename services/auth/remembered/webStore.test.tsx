/*
 * Checks that a remembered password never lies readable in localStorage, yet comes back from it.
 * Each test saves an account or plants a record under a storage key, then reads it through
 * loadRememberedAccount. The first test covers the seal functions alone.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { sealRememberedPassword, unsealRememberedPassword } from './passwordSeal.ts'
import { loadRememberedAccount, saveRememberedAccount } from './rememberedAccount.ts'

const ADA = { remember: true, account: 'ada', password: '密码-secret-1' }
const RECORD_KEY = 'ks_remembered_account'

/** The patience with the key's database runs on the fake clock, so a busy machine cannot use it up. */
beforeEach(() => {
  localStorage.clear()
  // Only these two functions are faked, so promises and the rest of the clock keep running as
  // usual.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  return () => void vi.useRealTimers()
})

const everythingStored = () => Object.values(localStorage).join()

test('two first seals at once agree on one key', async () => {
  // Both calls start before either has finished. If each kept a key of its own, one of the two
  // seals could not be opened below.
  const seals = await Promise.all(['one', 'two'].map(sealRememberedPassword))
  expect(await Promise.all(seals.map(unsealRememberedPassword))).toEqual(['one', 'two'])
})

test('a password is stored sealed and comes back', async () => {
  expect(await saveRememberedAccount(ADA)).toMatchObject({ passwordPersisted: true, source: 'encrypted' })
  expect(everythingStored()).not.toContain('secret')
  expect(await loadRememberedAccount()).toEqual({ ...ADA, source: 'encrypted', migrated: false })
})

test.each([
  { key: 'rememberedCredentials', source: 'legacy_plain' },
  { key: RECORD_KEY, source: 'remembered_account' },
])('a plain password under $key is sealed, and withheld once', async ({ key, source }) => {
  localStorage.setItem(key, JSON.stringify(ADA))
  expect(await loadRememberedAccount()).toEqual({ ...ADA, password: '', source, migrated: true })
  expect(everythingStored()).not.toContain('secret')
  // The first load has replaced the clear text with a seal, so the second one can return the
  // password.
  expect((await loadRememberedAccount()).password).toBe(ADA.password)
})

// The three differ in prefix, number of parts and length of parts.
test.each(['v2.AAAA.AAAA', 'v1.AAAA', 'v1.AAAAAAAAAAAAAAAA.AAAA'])(
  'the seal %s gives the account alone',
  async (seal) => {
    localStorage.setItem(RECORD_KEY, JSON.stringify({ ...ADA, password: '', seal }))
    expect(await loadRememberedAccount()).toMatchObject({ account: 'ada', password: '', source: 'remembered_account' })
  },
)
