// Checks of values from outside, put together from small ones. The type of what passes follows from the check.
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { isPlainRecord } from './isRecord.ts'

/**
 * A guard returns a plain boolean and throws nothing itself, and its type predicate is what
 * `Guarded` reads back out of it.
 */
export type Guard<Value> = (value: unknown) => value is Value
export type Guarded<Check> = Check extends Guard<infer Value> ? Value : never

type Shape = Record<string, Guard<unknown>>
/**
 * The keys whose guard lets undefined through, as those from `optionalOf` do. A guard of unknown
 * counts too, because undefined extends unknown.
 */
type OptionalKey<Fields> = { [Key in keyof Fields]: undefined extends Guarded<Fields[Key]> ? Key : never }[keyof Fields]
export type GuardedRecord<Fields> = {
  [Key in Exclude<keyof Fields, OptionalKey<Fields>>]: Guarded<Fields[Key]>
} & { [Key in OptionalKey<Fields>]?: Guarded<Fields[Key]> }

export function isText(value: unknown): value is string {
  return typeof value === 'string'
}

export function isFilledText(value: unknown): value is string {
  return typeof value === 'string' && value !== ''
}

export function isFlag(value: unknown): value is boolean {
  return typeof value === 'boolean'
}

export function isSafeInteger(value: unknown): value is number {
  // False for anything that is no number, such as "5", and for 1.5, NaN and 2 ** 53.
  return Number.isSafeInteger(value)
}

/**
 * This runs while the module loads, above the declaration of `nullable`. It works because function
 * declarations are hoisted; as a const arrow function, `nullable` would not be initialized yet.
 */
export const isNullableFiniteNumber = nullable(isFiniteNumber)

export function nullable<Value>(check: Guard<Value>): Guard<Value | null> {
  return (value): value is Value | null => value === null || check(value)
}

export function optionalOf<Value>(check: Guard<Value>): Guard<Value | undefined> {
  return (value): value is Value | undefined => value === undefined || check(value)
}

export function choiceOf<const Choice extends string>({ enum: choices }: { enum: readonly Choice[] }): Guard<Choice> {
  // The comparison is strict and respects case. The cast only satisfies the type of `includes`, so
  // a value of another type is simply not found.
  return (value): value is Choice => choices.includes(value as Choice)
}

/** Lengths are counted in Unicode code points. */
export function textOf(limits: { maxLength?: number; pattern?: string }): Guard<string> {
  const { maxLength = Infinity } = limits
  // Compiled once for the guard, so a malformed pattern throws when the guard is built and not
  // when a value is checked. The pattern isn't anchored: "b" accepts "abc".
  const pattern = limits.pattern === undefined ? undefined : new RegExp(limits.pattern)
  // The length is checked first, so the pattern never runs on a text that is too long.
  return (value): value is string =>
    typeof value === 'string' && isWithinLength(value, maxLength) && (pattern?.test(value) ?? true)
}

export function wholeOf({ minimum = -Infinity, maximum = Infinity }): Guard<number> {
  // Both bounds are inclusive. Even without them, integers beyond the safe range are refused.
  return (value): value is number => isSafeInteger(value) && value >= minimum && value <= maximum
}

export function itemsOf<Item>(isItem: Guard<Item>, { minItems = 0, maxItems = Infinity } = {}): Guard<Item[]> {
  return (value): value is Item[] =>
    Array.isArray(value) && value.length >= minItems && value.length <= maxItems && value.every(isItem)
}

/** A record whose fields have any names, and values of one kind. */
export function valuesOf<Value>(isValue: Guard<Value>): Guard<Record<string, Value>> {
  return (value): value is Record<string, Value> => isPlainRecord(value) && Object.values(value).every(isValue)
}

/** Fields that the shape doesn't name may hold anything. */
export function recordOf<Fields extends Shape>(shape: Fields): Guard<GuardedRecord<Fields>> {
  const fields = Object.entries(shape)
  // A missing field reads as undefined, so it passes only if its guard accepts undefined.
  // `nullable` alone doesn't make a field optional.
  return (value): value is GuardedRecord<Fields> =>
    isPlainRecord(value) && fields.every(([name, isField]) => isField(value[name]))
}

/** A long text is not counted to its end. */
export function isWithinLength(text: string, maxLength: number): boolean {
  // A text never has more code points than UTF-16 units, so a small enough `length` settles it.
  if (text.length <= maxLength) return true
  // A code point takes at most two units. With a limit of 3, seven units are refused uncounted,
  // while four units that form two emoji are counted and pass.
  return text.length <= 2 * maxLength && Array.from(text).length <= maxLength
}
