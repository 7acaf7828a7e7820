// Seals a password with AES-GCM, as "v1.<vector>.<ciphertext>" in Base64. The key cannot be exported and lives only in
// the browser's indexed database, so a copy of the key-value store alone reveals nothing.
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'

const DATABASE_NAME = 'kestrune-remembered-account'
const STORE_NAME = 'keys'
const KEY_NAME = 'seal'
const OPEN_TIMEOUT_MS = 3000
const SEAL_VERSION = 'v1'
const VECTOR_BYTES = 12

let opening: Promise<IDBDatabase> | undefined

onStartFresh(() => (opening = undefined))

export async function sealRememberedPassword(password: string): Promise<string> {
  const subtle = requireSubtle()
  const key = await keepFirstKey(
    await subtle.generateKey({ name: 'AES-GCM', length: 256 }, false, ['encrypt', 'decrypt']),
  )
  const iv = crypto.getRandomValues(new Uint8Array(VECTOR_BYTES))
  const ciphertext = await subtle.encrypt({ name: 'AES-GCM', iv }, key, new TextEncoder().encode(password))
  return [SEAL_VERSION, toBase64(iv), toBase64(new Uint8Array(ciphertext))].join('.')
}

export async function unsealRememberedPassword(seal: string): Promise<string> {
  const subtle = requireSubtle()
  const [version, vector, ciphertext, ...rest] = seal.split('.')
  if (version !== SEAL_VERSION || !vector || !ciphertext || rest.length > 0) throw new Error('SEAL_FORMAT')
  const key = await readKey((await openRememberedAccountKeyDb()).transaction(STORE_NAME).objectStore(STORE_NAME))
  if (!key) throw new Error('SEAL_KEY_MISSING')
  const bytes = await subtle.decrypt({ name: 'AES-GCM', iv: fromBase64(vector) }, key, fromBase64(ciphertext))
  return new TextDecoder().decode(bytes)
}

/** The page shares one connection. After a failure, or once it has closed, the next call opens a new one. */
export function openRememberedAccountKeyDb(): Promise<IDBDatabase> {
  if (opening) return opening
  const forget = () => {
    if (opening === attempt) opening = undefined
  }
  const attempt = openDatabase(forget)
  attempt.catch(forget)
  return (opening = attempt)
}

function openDatabase(onClosed: () => void): Promise<IDBDatabase> {
  let timer: ReturnType<typeof setTimeout>
  return new Promise<IDBDatabase>((resolve, reject) => {
    timer = setTimeout(() => reject(new Error('IDB_TIMEOUT')), OPEN_TIMEOUT_MS)
    const request = indexedDB.open(DATABASE_NAME, 1)
    request.onupgradeneeded = () => request.result.createObjectStore(STORE_NAME)
    request.onblocked = () => reject(new Error('IDB_BLOCKED'))
    request.onerror = () => reject(new Error('IDB_OPEN'))
    request.onsuccess = () => {
      const database = request.result
      database.onclose = onClosed
      database.onversionchange = () => {
        database.close()
        onClosed()
      }
      resolve(database)
    }
  }).finally(() => clearTimeout(timer))
}

/** Reads and adds in one transaction, so that two tabs which seal for the first time agree on one key. */
async function keepFirstKey(candidate: CryptoKey): Promise<CryptoKey> {
  const store = (await openRememberedAccountKeyDb()).transaction(STORE_NAME, 'readwrite').objectStore(STORE_NAME)
  const existing = await readKey(store)
  if (!existing) await resultOf(store.add(candidate, KEY_NAME))
  return existing ?? candidate
}

function readKey(store: IDBObjectStore): Promise<CryptoKey | undefined> {
  return resultOf(store.get(KEY_NAME))
}

function resultOf<Result>(request: IDBRequest<Result>): Promise<Result> {
  return new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result)
    request.onerror = () => reject(request.error)
  })
}

/** A page that was not loaded over a secure connection has no `subtle`. */
function requireSubtle(): SubtleCrypto {
  if (!globalThis.crypto?.subtle) throw new Error('SUBTLE_UNAVAILABLE')
  return crypto.subtle
}

function toBase64(bytes: Uint8Array): string {
  return btoa(String.fromCharCode(...bytes))
}

function fromBase64(text: string) {
  return Uint8Array.from(atob(text), (character) => character.charCodeAt(0))
}
