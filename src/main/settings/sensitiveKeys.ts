export const ENCRYPTED_PREFIX = '__encrypted__'
export const OPERATIONS_AUTH_SESSION_KEY = 'operations_auth_session'

/** Earlier versions kept the two tokens apart. The last is an older name of the access token. */
export const OPERATIONS_AUTH_LEGACY_KEYS = [
  'operations_access_token',
  'operations_refresh_token',
  'cloud_api_token',
] as const

const SENSITIVE_STORE_KEYS = [
  'llmApiKey',
  'apiKeys',
  'passwords',
  'credentials',
  'rememberedCredentials',
  'remembered_account_v1',
  'accessToken',
  'refreshToken',
  'operations_access_token',
  'operations_refresh_token',
  'operations_auth_session',
  'cloud_api_token',
  'auth-storage',
  'tushareToken',
]

const SENSITIVE_LOGICAL_SET: ReadonlySet<string> = new Set(SENSITIVE_STORE_KEYS.map((key) => key.toLowerCase()))

/** Whether the key's value may stand in the settings file only sealed. The case of the key doesn't matter. */
export function isSensitiveStoreKey(key: string): boolean {
  return SENSITIVE_LOGICAL_SET.has(logicalStoreKey(key).toLowerCase())
}

/** How a log names a key: without the scope in front of it, which would tell who the user is. */
export const redactStoreKeyForLog = logicalStoreKey

export function sealedNameOf(key: string): string {
  return ENCRYPTED_PREFIX + key
}

export function withoutSealedPrefix(name: string): string {
  return name.startsWith(ENCRYPTED_PREFIX) ? name.slice(ENCRYPTED_PREFIX.length) : name
}

function logicalStoreKey(name: string): string {
  const key = withoutSealedPrefix(name)
  const colon = key.lastIndexOf(':')
  return colon > 0 ? key.slice(colon + 1) : key
}
