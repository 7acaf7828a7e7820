/** A language model's server, which speaks the chat-completions protocol, and the models that it offers. */
export interface ModelSettings {
  url: URL
  /** Sent to the server only. */
  key?: string
  /** Who hasn't chosen one gets the first. */
  names: readonly string[]
  /** Those of the names that read pictures. */
  imageNames: readonly string[]
  /** A model there that writes speech down. */
  voiceName?: string
  /** Whether the models can be told to reason before they answer. */
  canThink: boolean
}

/** Every model that may be set takes in so many. */
export const NEEDED_TOKENS = 32_768

const NAMES = {
  url: 'KESTRUNE_MODEL_URL',
  names: 'KESTRUNE_MODEL_NAME',
  key: 'KESTRUNE_MODEL_KEY',
  images: 'KESTRUNE_MODEL_IMAGES',
  voice: 'KESTRUNE_MODEL_VOICE',
  thinking: 'KESTRUNE_MODEL_THINKING',
} as const

/** What a header may hold. */
const PRINTABLE = /^[!-~]+$/

/** Undefined when no server is named. The messages repeat no value, since an address or a key may be a secret. */
export function readModelSettings(environment: Record<string, string | undefined>): ModelSettings | undefined {
  const setting = (name: keyof typeof NAMES) => environment[NAMES[name]]?.trim() || undefined
  const address = setting('url')
  const [names, imageNames] = [listOf(setting('names')), listOf(setting('images'))]
  const [key, voiceName, thinking] = [setting('key'), setting('voice'), setting('thinking')]
  if (!address) {
    const other = Object.keys(NAMES).find((name) => setting(name as keyof typeof NAMES))
    if (other) throw new Error(`${NAMES[other as keyof typeof NAMES]} needs ${NAMES.url} beside it.`)
    return undefined
  }
  const url = URL.canParse(address) ? new URL(address) : undefined
  if (!url || !/^https?:$/.test(url.protocol)) {
    throw new Error(`${NAMES.url} must be an address that begins with http:// or https://.`)
  }
  if (url.username || url.password) throw new Error(`${NAMES.url} may hold no user. A token stands in ${NAMES.key}.`)
  if (names.length === 0) throw new Error(`${NAMES.names} must name a model of the server at ${NAMES.url}.`)
  if (key && !PRINTABLE.test(key)) throw new Error(`${NAMES.key} holds characters that no token has.`)
  if (imageNames.some((name) => !names.includes(name))) {
    throw new Error(`${NAMES.images} must list models that ${NAMES.names} names too.`)
  }
  if (thinking && !/^[01]$/.test(thinking)) throw new Error(`${NAMES.thinking} must be 1 or 0.`)
  return { url, key, names, imageNames, voiceName, canThink: thinking === '1' }
}

function listOf(text = ''): string[] {
  return [...new Set(text.split(',').map((name) => name.trim()))].filter(Boolean)
}
