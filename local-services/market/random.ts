// Random numbers that are pure functions of their keys, so that no result depends on the order of the requests.

const UINT32 = 2 ** 32

export function hashText(text: string): number {
  let hash = 0
  for (let i = 0; i < text.length; i++) hash = mix(hash, text.charCodeAt(i))
  return hash
}

/** A new key from a key and a whole number. */
export function mix(key: number, value: number): number {
  let bits = (Math.imul(key, 0x9e3779b1) + value + 0x7f4a7c15) | 0
  bits = Math.imul(bits ^ (bits >>> 16), 0x21f0aaad)
  bits = Math.imul(bits ^ (bits >>> 15), 0x735a2d97)
  return bits ^ (bits >>> 15)
}

/** Returns a number from 0 up to 1. */
export function uniform(key: number, index: number): number {
  return (mix(key, index) >>> 0) / UINT32
}

/** Mean 0, deviation 1: the sum of four bytes, which is near enough to a bell and needs no logarithm. */
export function bell(key: number, index: number): number {
  const bits = mix(key, index)
  return ((bits & 255) + ((bits >>> 8) & 255) + ((bits >>> 16) & 255) + (bits >>> 24) - 510) / 147.8
}

/** Wanders smoothly between −1 and 1, with a new direction every `span` steps. */
export function wave(key: number, step: number, span: number): number {
  const position = step / span + uniform(key, -1)
  const knot = Math.floor(position)
  const along = position - knot
  const eased = along * along * (3 - 2 * along)
  return 2 * (uniform(key, knot) * (1 - eased) + uniform(key, knot + 1) * eased) - 1
}
