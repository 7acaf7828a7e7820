// What the preflight knows of a value: the texts that it may be, or nothing.

export const MAX_CANDIDATES = 128
/** Longer than any symbol. Without a bound, a text that is doubled thirty times would fill the memory. */
const MAX_TEXT_LENGTH = 256

/** "tooMany" is a failure only for a value that is requested: a score summed from eight conditions has as many texts. */
export type PreflightValueSet = ReadonlySet<string> | 'unknown' | 'tooMany'

export const EMPTY_TEXT = textsOf([''])

export function textsOf(texts: readonly string[]): PreflightValueSet {
  if (texts.some((text) => text.length > MAX_TEXT_LENGTH)) return 'unknown'
  const set = new Set(texts)
  return set.size > MAX_CANDIDATES ? 'tooMany' : set
}

export function unionOf(values: readonly PreflightValueSet[]): PreflightValueSet {
  return whenKnown(values, (lists) => lists.flat())
}

export function mapTexts(value: PreflightValueSet, change: (text: string) => string): PreflightValueSet {
  return whenKnown([value], ([texts]) => texts!.map(change))
}

export function combineTexts(
  left: PreflightValueSet,
  right: PreflightValueSet,
  join = (first: string, second: string) => first + second,
): PreflightValueSet {
  return whenKnown([left, right], ([firsts, seconds]) =>
    firsts!.flatMap((first) => seconds!.map((second) => join(first, second))),
  )
}

function whenKnown(values: readonly PreflightValueSet[], make: (lists: string[][]) => string[]): PreflightValueSet {
  if (values.includes('unknown')) return 'unknown'
  const lists = values.flatMap((value) => (typeof value === 'string' ? [] : [[...value]]))
  return lists.length < values.length ? 'tooMany' : textsOf(make(lists))
}

/** The variables of one block. It holds only what the block itself has set, so that a branch costs no copy. */
export class Environment {
  private readonly values = new Map<string, PreflightValueSet>()

  constructor(private readonly outer?: Environment) {}

  get(name: string): PreflightValueSet | undefined {
    return this.values.get(name) ?? this.outer?.get(name)
  }

  set(name: string, value: PreflightValueSet): PreflightValueSet {
    this.values.set(name, value)
    return value
  }

  /** Afterwards each variable may have the value that any of the branches left in it. */
  merge(branches: readonly Environment[]): void {
    for (const name of new Set(branches.flatMap((branch) => [...branch.values.keys()]))) {
      this.set(name, unionOf(branches.map((branch) => branch.get(name)).filter((value) => value !== undefined)))
    }
  }
}
