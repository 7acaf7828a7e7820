// The converter's dictionary is large. Import this folder with `import()`, when a search first needs it.
import { match, pinyin } from 'pinyin-pro'
import { lettersAndDigits } from '#packages/core/instruments/spelling/lettersAndDigits.ts'
import { LruMap } from '#packages/core/records/LruMap.ts'

/** Holds the names and aliases of a whole market, all of which a search reads at each key. */
const REMEMBERED_NAMES = 20_000

export interface PinyinKeys {
  /** The full pinyin, without tones or separators. */
  full: string
  initials: string
}

const keysByName = new LruMap<string, PinyinKeys>(REMEMBERED_NAMES)

/**
 * Both keys are in lower case and without signs, with "v" for "ü" as keyboards have it. Latin letters and digits stand for
 * themselves.
 */
export function pinyinKeys(name: string): PinyinKeys {
  let keys = keysByName.get(name)
  if (!keys) {
    const syllables = pinyin(name.replaceAll(/\s/g, ''), { toneType: 'none', type: 'array', v: true })
    const initials = syllables.map((syllable) => syllable[0]).join('')
    keys = { full: lettersAndDigits(syllables.join('')), initials: lettersAndDigits(initials) }
    keysByName.set(name, keys)
  }
  return keys
}

/** Matches a mix of initials and whole syllables of adjacent characters, in any of their readings. */
export function matchPinyinLoose(name: string, query: string): boolean {
  return match(name, query, { continuous: true, v: true }) !== null
}
