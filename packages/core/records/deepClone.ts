export function deepClone<Value>(value: Value): Value {
  return typeof structuredClone === 'function' ? structuredClone(value) : deepCloneFallback(value)
}

/** A fallback for runtimes without `structuredClone`. `copies` preserves shared references and handles cycles. */
export function deepCloneFallback<Value>(value: Value, copies = new Map<object, unknown>()): Value {
  if (typeof value !== 'object' || value === null) return value
  if (!copies.has(value)) copyInto(copies, value)
  return copies.get(value) as Value
}

/** Each copy is entered before it is filled, so that its content can refer back to it. */
function copyInto(copies: Map<object, unknown>, source: object): void {
  const enter = <Copy>(copy: Copy) => (copies.set(source, copy), copy)
  const clone = (inner: unknown) => deepCloneFallback(inner, copies)
  if (source instanceof Date) {
    enter(new Date(source.getTime()))
  } else if (source instanceof Map) {
    const copy = enter(new Map())
    for (const [key, entry] of source) copy.set(clone(key), clone(entry))
  } else if (source instanceof Set) {
    const copy = enter(new Set())
    for (const member of source) copy.add(clone(member))
  } else if (Array.isArray(source)) {
    const copy = enter<unknown[]>([])
    for (const element of source) copy.push(clone(element))
  } else if (ArrayBuffer.isView(source) && 'slice' in source) {
    // Copied property by property, a column of numbers would become an object that no array method accepts.
    enter((source as Float64Array).slice())
  } else {
    const copy = enter<object>(Object.create(Object.getPrototypeOf(source)))
    for (const key of Reflect.ownKeys(source)) {
      const descriptor = Object.getOwnPropertyDescriptor(source, key)!
      if ('value' in descriptor) descriptor.value = clone(descriptor.value)
      Object.defineProperty(copy, key, descriptor)
    }
  }
}
