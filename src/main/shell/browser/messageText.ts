/**
 * Arguments travel between page and host as JSON, which would turn NaN, Infinity and undefined into null or drop them.
 * They are written as texts that begin with this character. A text of the user's that begins with it gets a second one.
 */
const MARK = '\u0000'
const MARK_IN_JSON = String.raw`"\u0000`

const SPECIALS = new Map<unknown, string>([
  [undefined, 'undefined'],
  [NaN, 'NaN'],
  [Infinity, 'Infinity'],
  [-Infinity, '-Infinity'],
])
const SPECIAL_VALUES = new Map([...SPECIALS].map(([value, name]) => [name, value]))

/** Throws when a value can't be copied: a function, a cycle, or an object that is more than its fields. */
export function writeMessage(value: unknown): string {
  return isPlain(value) ? JSON.stringify(value) : JSON.stringify(value, mark)
}

/**
 * The text as it stands between single quotes in a script which is itself a text in a JSON command. Quoted pieces can be
 * put together.
 */
export function quoteForCall(text: string): string {
  return JSON.stringify(text.replace(/[\\']/g, '\\$&')).slice(1, -1)
}

/** A field whose value was undefined is absent afterwards. */
export function readMessage(text: string): unknown {
  // Few messages hold a mark, and without a reviver parsing takes a fraction of the time.
  return text.includes(MARK_IN_JSON) ? JSON.parse(text, unmark) : JSON.parse(text)
}

/** The third argument of `JSON.stringify` calls `toJSON` first, so a date is judged by the record that holds it. */
function mark(this: unknown, key: string, value: unknown): unknown {
  switch (typeof value) {
    case 'string':
      if ((this as Record<string, unknown>)[key] !== value) refuse((this as Record<string, unknown>)[key])
      return value.startsWith(MARK) ? MARK + value : value
    case 'number':
      return Number.isFinite(value) ? value : MARK + SPECIALS.get(value)
    case 'undefined':
      return MARK + SPECIALS.get(undefined)
    case 'object':
      return value === null || Array.isArray(value) || isRecord(value) ? value : refuse(value)
    case 'boolean':
      return value
    default:
      return refuse(value)
  }
}

/** Most messages need no mark, and `JSON.stringify` takes many times as long when it has to ask about every value. */
function isPlain(value: unknown, depth = 0): boolean {
  switch (typeof value) {
    case 'string':
      return !value.startsWith(MARK)
    case 'number':
      return Number.isFinite(value)
    case 'boolean':
      return true
    case 'object':
      break
    default:
      return false
  }
  if (value === null) return true
  // Something this deep may hold itself.
  if (depth > 50) return false
  if (Array.isArray(value)) {
    for (const item of value) if (!isPlain(item, depth + 1)) return false
    return true
  }
  if (Object.getPrototypeOf(value) !== Object.prototype || 'toJSON' in value) return false
  for (const key in value) if (!isPlain((value as Record<string, unknown>)[key], depth + 1)) return false
  return true
}

function unmark(_key: string, value: unknown): unknown {
  if (typeof value !== 'string' || !value.startsWith(MARK)) return value
  const rest = value.slice(MARK.length)
  return rest.startsWith(MARK) ? rest : SPECIAL_VALUES.get(rest)
}

function isRecord(value: object): boolean {
  return Object.prototype.toString.call(value) === '[object Object]'
}

function refuse(value: unknown): never {
  const kind = typeof value === 'object' ? Object.prototype.toString.call(value).slice(8, -1) : typeof value
  throw new TypeError(`A value of the type ${kind} can't be sent.`)
}
