/*
 * Checks how secrets are sealed into the settings store, opened again, moved to another backend
 * and joined into a session of two tokens. The tests look from both ends: `secureStore` gives the
 * plain value, `storage` the record under its `__encrypted__` name. A later run is played by a new
 * `SecureStoreWrapper` over the same storage, with a new `SecureStorage` on the same folder, so
 * that the key has to come from disk. A record that doesn't open is expected to stay where it is,
 * with no plain copy taking its place.
 */
import { existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { openTestHost } from '#src/main/openTestHost.testing.ts'
import { SecureStorage } from './SecureStorage.ts'
import { SecureStoreWrapper } from './SecureStoreWrapper.ts'

const PAIR = { accessToken: 'access-1', refreshToken: 'refresh-1' }

/** Stands for the system's store: readable to the eye, and told apart from the key file's records. */
const secretStore = {
  encrypt: (text: string) => Buffer.from(`sealed:${text}`),
  decrypt: (sealed: Buffer) => sealed.toString().replace('sealed:', ''),
}

test('a secret rests in the file only sealed, under its own name', () => {
  const { storage, secureStore } = openTestHost()
  secureStore.set('u1:credentials', { password: 'hunter2' })
  expect(storage.keys()).toEqual(['__encrypted__u1:credentials'])
  expect(JSON.stringify(storage.get('__encrypted__u1:credentials'))).not.toContain('hunter2')
  expect(secureStore.get('u1:credentials')).toEqual({ password: 'hunter2' })
  secureStore.delete('u1:credentials')
  expect(storage.keys()).toEqual([])
})

test('records open in the next run, and one that was altered does not', () => {
  const { shell, storage, secureStore } = openTestHost()
  secureStore.set('credentials', 'secret')
  // With undefined in place of the system's store, the key file is the backend.
  const nextRun = () => new SecureStoreWrapper(storage, () => new SecureStorage(shell.userDataDir, undefined))
  expect(nextRun().get('credentials')).toBe('secret')

  const record = JSON.parse(Buffer.from(storage.get('__encrypted__credentials') as string, 'base64').toString())
  // Picks a character that surely differs: `0` becomes `1`, and anything else becomes `0`. The tag
  // keeps its length, so only its content is wrong.
  const flipped = record.authTag.startsWith('0') ? '1' : '0'
  const altered = JSON.stringify({ ...record, authTag: flipped + record.authTag.slice(1) })
  storage.set('__encrypted__credentials', Buffer.from(altered).toString('base64'))
  // A fallback to the unsealed name would return this text instead of undefined.
  storage.set('credentials', 'plain copy')
  expect(nextRun().get('credentials')).toBeUndefined()
})

test('the key moves out of its old file, and one of the wrong form is replaced', () => {
  const { shell } = openTestHost()
  const folder = join(shell.userDataDir, '.secure')
  const oldKey = Buffer.alloc(32, 7)
  mkdirSync(folder)
  writeFileSync(join(folder, 'key'), oldKey)
  // The old file holds the raw 32 bytes, this one base64 text. Its text decodes well but gives 33
  // bytes, one too many, so the old key has to win.
  writeFileSync(join(folder, 'key.safe'), Buffer.alloc(33).toString('base64'))
  expect(new SecureStorage(shell.userDataDir, undefined).backend).toBe('file')
  expect(readFileSync(join(folder, 'key.safe'), 'utf8')).toBe(oldKey.toString('base64'))
  expect(existsSync(join(folder, 'key'))).toBe(false)
})

test('a key file that cannot be read for a moment is not replaced, and nobody is signed out', () => {
  const { shell, storage, secureStore } = openTestHost()
  secureStore.commitOperationsAuthSession(PAIR)
  const keyPath = join(shell.userDataDir, '.secure/key.safe')
  const key = readFileSync(keyPath, 'utf8')
  rmSync(keyPath)
  // Reading a folder fails, also for root.
  mkdirSync(keyPath)
  // The same wrapper is asked before and after the fault, so a failed attempt must not be
  // remembered.
  const nextRun = new SecureStoreWrapper(storage, () => new SecureStorage(shell.userDataDir, undefined))
  // The error has to reach the caller. A null would look like a user without a session.
  expect(() => nextRun.getOperationsAuthSession()).toThrow('EISDIR')

  rmSync(keyPath, { recursive: true })
  writeFileSync(keyPath, key)
  // The stored pair opens only with the key it was sealed with, so a new key made in the meantime
  // would show here.
  expect(nextRun.getOperationsAuthSession()).toEqual(PAIR)
})

test.each([
  {
    name: 'a pair in plain text becomes the session',
    stored: { operations_access_token: 'access-1', operations_refresh_token: 'refresh-1' },
    session: PAIR,
    left: ['__encrypted__operations_auth_session'],
  },
  {
    name: 'an access token alone is no session',
    stored: { operations_access_token: 'access-1' },
    session: null,
    left: ['__encrypted__operations_access_token'],
  },
  {
    name: 'a session that does not open is not replaced by older tokens',
    stored: {
      __encrypted__operations_auth_session: 'damaged',
      cloud_api_token: 'access-1',
      operations_refresh_token: 'refresh-1',
    },
    session: null,
    left: ['__encrypted__operations_auth_session', 'cloud_api_token', 'operations_refresh_token'],
  },
])('$name', ({ stored, session, left }) => {
  const { storage, secureStore } = openTestHost()
  // Writes past the sealing, as the plain entries and the damaged record have to stand in the file
  // as they are.
  storage.change(Object.entries(stored))
  expect(secureStore.getOperationsAuthSession()).toEqual(session)
  // Asking for the session also tidies up: a full pair becomes one record, and a lone token is
  // sealed under its own name. Beside a damaged session the plain tokens stay untouched.
  expect(storage.keys()).toEqual(left)
})

test('an incomplete pair changes nothing', () => {
  const { secureStore } = openTestHost()
  secureStore.commitOperationsAuthSession(PAIR)
  // A blank token counts as missing. The check has to come before the write, or half of the new
  // pair would replace the old one.
  expect(() => secureStore.commitOperationsAuthSession({ ...PAIR, refreshToken: ' ' })).toThrow('invalid')
  expect(secureStore.getOperationsAuthSession()).toEqual(PAIR)
})

test('plain secrets are sealed at the start, and never repair a damaged record', () => {
  const { storage, secureStore, logged } = openTestHost()
  storage.change([
    ['u1:refreshToken', 'secret-1'],
    ['accessToken', 'secret-2'],
    ['__encrypted__accessToken', 'damaged'],
    ['uiZoom', 120],
  ])
  secureStore.migrateSensitiveData()
  // The sealed token comes last because it is a new key. The plain `accessToken` is dropped
  // although its record is damaged, and `uiZoom` is not sensitive and stays as it was.
  expect(storage.keys()).toEqual(['__encrypted__accessToken', 'uiZoom', '__encrypted__u1:refreshToken'])
  expect(secureStore.get('u1:refreshToken')).toBe('secret-1')
  // Neither the values nor the scope in front of a key may reach the log.
  expect(logged.join('\n')).not.toMatch(/secret-|u1:/)
})

test('records move to the system’s store, and the key goes with the last of them', () => {
  const { shell, storage, secureStore } = openTestHost()
  secureStore.set('credentials', 'mine')
  secureStore.set('accessToken', 'token')
  // Kept so that the record can be made whole again for the second start.
  const damaged = storage.get('__encrypted__accessToken')
  storage.set('__encrypted__accessToken', 'damaged')

  const start = () => {
    const platform = new SecureStoreWrapper(storage, () => new SecureStorage(shell.userDataDir, secretStore))
    platform.migrateFileCipherToPlatformBackend()
    return platform
  }
  const keyPath = join(shell.userDataDir, '.secure/key.safe')
  expect(start().get('credentials')).toBe('mine')
  // One record could not move, and the key file is all that could still open it.
  expect(existsSync(keyPath)).toBe(true)

  storage.set('__encrypted__accessToken', damaged)
  expect(start().get('accessToken')).toBe('token')
  expect(existsSync(keyPath)).toBe(false)
  // Records that have moved carry this mark in front.
  expect(storage.get('__encrypted__credentials')).toMatch(/^ks2:/)
})
